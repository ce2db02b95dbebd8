# Sourced by ./run and ./test: goes to the project's folder and makes sure that the packages it needs are there.

cd "$(dirname "${BASH_SOURCE[0]}")/.." || exit 1

install_packages() {
  local wanted missing
  wanted=$(sed -e 's/#.*//' -e '/^[[:space:]]*$/d' scripts/packages.txt)
  missing=$(comm -23 <(sort -u <<<"$wanted") \
    <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' 2>/dev/null | sed -n 's/^ii  *//p' | sort -u))
  [ -z "$missing" ] && return 0

  local command="apt-get install -y --no-install-recommends $(tr '\n' ' ' <<<"$missing")"
  if [ "$(id -u)" = 0 ]; then
    echo "Installing missing packages:" $missing
    export DEBIAN_FRONTEND=noninteractive
    apt-get update -qq && $command >/dev/null
  elif command -v sudo >/dev/null && { [ -t 0 ] || sudo -n true 2>/dev/null; }; then
    echo "Installing missing packages:" $missing
    sudo apt-get update -qq && sudo DEBIAN_FRONTEND=noninteractive $command >/dev/null
  else
    false
  fi || {
    echo "Some packages are missing. Please install them, then start again:" >&2
    echo "  sudo $command" >&2
    exit 1
  }
}

build() {  # build PRESET [TARGET...]
  local preset=$1
  shift
  cmake --preset "$preset" >"/tmp/velmora-configure-$$.log" 2>&1 || {
    cat "/tmp/velmora-configure-$$.log" >&2
    rm -f "/tmp/velmora-configure-$$.log"
    exit 1
  }
  rm -f "/tmp/velmora-configure-$$.log"
  cmake --build "build/$preset" ${@:+--target "$@"} || exit 1
}
