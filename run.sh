#!/usr/bin/env bash
# Installs what is missing, builds and starts the program: ./run.sh [jobs]
# Without a screen it prints a sample into a file instead.
set -euo pipefail
folder=$(cd "$(dirname "$0")" && pwd)
"$folder/tools/setup.sh"
(cd "$folder" && cmake --preset release > /dev/null && cmake --build --preset release --target programs)
if [ -n "${DISPLAY:-}${WAYLAND_DISPLAY:-}" ]; then
    exec "$folder/build/release/bin/dravik" "$@"
fi
no_screen="The window needs a screen, and neither DISPLAY nor WAYLAND_DISPLAY names one. \"ssh -X\" shows it on your own."
if [ $# -gt 0 ]; then
    echo "run.sh: $no_screen" >&2
    exit 1
fi
"$folder/build/release/bin/ripfile" "$folder/samples/ground-floor.plt" --out "$folder/build/first-print.tif" --as tiff
echo "The program is built. A sheet of samples/ground-floor.plt lies in $folder/build/first-print.tif"
echo "$no_screen"
