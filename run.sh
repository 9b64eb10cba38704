#!/usr/bin/env bash
# Installs what is missing, builds and starts the program: ./run.sh [jobs]
set -euo pipefail
if [ -z "${DISPLAY:-}${WAYLAND_DISPLAY:-}" ]; then
    echo "run.sh: the program needs a screen, and neither DISPLAY nor WAYLAND_DISPLAY names one." >&2
    exit 1
fi
folder=$(cd "$(dirname "$0")" && pwd)
"$folder/tools/setup.sh"
(cd "$folder" && cmake --preset release > /dev/null && cmake --build --preset release --target programs)
exec "$folder/build/release/bin/dravik" "$@"
