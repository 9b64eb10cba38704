#!/usr/bin/env bash
# Installs what is missing, builds and starts the program: ./run.sh [files]
set -euo pipefail
folder=$(cd "$(dirname "$0")" && pwd)
"$folder/tools/setup.sh"
(cd "$folder" && cmake --preset release > /dev/null && cmake --build --preset release --target dravik)
exec "$folder/build/release/bin/dravik" "$@"
