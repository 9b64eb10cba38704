#!/usr/bin/env bash
# Installs what is missing, builds, and runs all tests: once as they are, once under a locale with a decimal comma.
# Usage: ./test.sh [name pattern]
set -euo pipefail
cd "$(dirname "$0")"
tools/setup.sh tests
cmake --preset release > /dev/null
cmake --build --preset release

locales=$PWD/build/locales
if [ ! -d "$locales/de_DE.UTF-8" ]; then
    mkdir -p "$locales"
    localedef -i de_DE -f UTF-8 "$locales/de_DE.UTF-8"
fi
run=(ctest --test-dir build/release --output-on-failure --no-tests=error -j "$(nproc)" -R "${1:-.}")
"${run[@]}"
DRAVIK_EXPECT_COMMA=1 LOCPATH=$locales LC_ALL=de_DE.UTF-8 "${run[@]}"
