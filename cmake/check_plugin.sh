#!/bin/sh
# check_plugin.sh MODULE [SANITIZERS]: refuses a plug-in that brings more into a host's process than it may.
allowed='libcairo|libfreetype|libfontconfig|libX11|libxcb(-shm|-randr)?|libz|libstdc[+][+]|libm|libgcc_s|libc|ld-linux[-a-z0-9_]*'
[ -n "$2" ] && allowed="$allowed|lib[a-z]*san"

libraries=$(readelf -d "$1" | sed -n 's/.*(NEEDED).*\[\(.*\)\]/\1/p' | grep -vE "^($allowed)[.]so")
symbols=$(nm -D --defined-only "$1" | awk '{print $3}' | grep -vxE 'GetPluginFactory|ModuleEntry|ModuleExit')
[ -z "$libraries$symbols" ] && exit 0
echo "$1 must not need these libraries:" $libraries >&2
echo "and must not show these symbols:" $(echo "$symbols" | head) >&2
rm -f "$1"
exit 1
