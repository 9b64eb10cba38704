#!/usr/bin/env bash
# Installs the Debian packages that are missing; quick when nothing is. Usage: setup.sh [tests]
# Without "tests" only what the programs need: no servers that just the tests ask.
set -euo pipefail
cd "$(dirname "$0")"
lists=(packages.txt)
[ "${1:-}" != tests ] || lists+=(test_packages.txt)
mapfile -t packages < <(cat "${lists[@]}")
installed=$(dpkg-query -W -f '${db:Status-Abbrev}${Package}\n' 2>/dev/null | sed -n 's/^ii *//p')
missing=()
for package in "${packages[@]}"; do
    grep -qxF "$package" <<< "$installed" || missing+=("$package")
done
# What reads icons: on newer systems a package of its own. The "?" lets apt pass over it where there is none.
compgen -G "/usr/lib/*/qt6/plugins/iconengines/libqsvgicon.so" > /dev/null || missing+=("?exact-name(qt6-svg-plugins)")
[ ${#missing[@]} -eq 0 ] && exit 0
echo "Installing: ${missing[*]}"
as_root=()
[ "$(id -u)" -eq 0 ] || as_root=(sudo)
"${as_root[@]}" apt-get update -q
"${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends "${missing[@]}"
