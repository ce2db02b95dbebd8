#!/usr/bin/env bash
# install_test.sh BUILD: installs what was built there into a folder outside of the checkout, moves that folder, and
# starts the program in it as a desktop would.
set -eu
build=$(realpath "$1")
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cmake --install "$build" --prefix "$folder/first" >/dev/null
mv "$folder/first" "$folder/moved"
cd "$folder/moved"

desktop-file-validate share/applications/velmora.desktop
for file in lib/vst3/VelmoraFX.vst3/Contents/*/VelmoraFX.so bin/velmora_fetch share/doc/velmora/copyright \
  share/icons/hicolor/256x256/apps/velmora.png share/mime/packages/velmora.xml; do
  [ -s "$file" ] || { echo "$file is missing" >&2; exit 1; }
done

cd /
VELMORA_PROGRAM=$folder/moved/bin/velmora "$build/test_app_window" --gtest_filter='Program.*'
