#!/usr/bin/env bash
# Code for AVX2 shares no compiled function with ordinary code: the linker would keep one copy for both, and on
# an older machine that could be the wrong one.
#   instruction_sets_test.sh FOLDER_WITH_OBJECTS
found=0 failed=0
while read -r object; do
  found=1
  shared=$(nm -C "$object" | grep -E ' [VWu] ')
  [ -z "$shared" ] || { echo "$object shares:"; echo "$shared"; failed=1; }
done < <(find "$1" -name '*_avx2.cpp.o')
[ $found = 1 ] || { echo "no such code in $1"; failed=1; }
exit $failed
