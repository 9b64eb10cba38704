#!/usr/bin/env bash
# Installs into a folder and prints a plot from there, with nothing of the build: installed_tree.sh BUILD SAMPLE.plt
set -euo pipefail
build=$1 sample=$2
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
rm -f "$build/install_manifest.txt"  # that of an installation as root can't be replaced
cmake --install "$build" --prefix "$place/first" > /dev/null
mv "$place/first" "$place/moved"  # it works wherever it is put
cd "$place/moved"

while read -r file; do
    if ldd "$file" | grep -E "not found| => $build"; then
        echo "$file needs what isn't installed."
        exit 1
    fi
done < <(find bin lib -type f)

export DRAVIK_HOME=$place/home
bin/ripfile "$sample" --out "$place/plot.pdf" --as pdf
bin/ripfile "$place/plot.pdf" --out "$place/plot.tif" --as tiff  # "pdfpages" is found, too
[ -s "$place/plot.tif" ]
bin/settings_tool set SupportAddress a@example.com
bin/settings_tool get SupportAddress | grep -qx "SupportAddress = a@example.com"
