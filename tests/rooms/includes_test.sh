#!/usr/bin/env bash
# A room finds the headers of the rooms below it, and no others.
#   includes_test.sh COMPILER FOLDER_WITH_ROOMS
compiler=$1 rooms=$2 failed=0

check() {  # check ROOM finds|misses HEADER
  local found=misses
  tr ';' '\n' <"$rooms/velmora_${1//\//_}.includes" | sed 's/.*/-I"&"/' >"$rooms/flags.$$"
  [ -f "$3" ] || { echo "$3 doesn't exist"; failed=1; }
  echo "#include \"$3\"" | (cd "$rooms" && exec "$compiler" -std=c++20 @"$rooms/flags.$$" -E -x c++ - -o /dev/null 2>/dev/null) && found=finds
  [ $found = "$2" ] || { echo "$1 $found $3"; failed=1; }
}

check framework/plugin finds framework/plugin/param.h
check framework/plugin misses framework/synth/midi_synth.h
check framework/plugin misses support/files.h
check support misses framework/plugin/param.h
check instrument/effects finds support/dsp/sync_steps.h
check instrument/effects misses framework/plugin/param.h
check instrument/synth finds framework/plugin/param.h
check instrument/synth misses instrument/effects/registry.h
check instrument/synth misses instrument/core/velmora.h
check instrument/core finds instrument/core/velmora.h
check instrument/core misses framework/graphics/geometry.h

rm -f "$rooms/flags.$$"
exit $failed
