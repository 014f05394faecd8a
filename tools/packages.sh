# Installs Debian packages that are missing. Sourced by ./run, ./test and .ci/run:
#   need_packages g++ cmake

need_packages() {
  local missing=() package
  for package in "$@"; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return 0

  local as_root=()
  if [ "$(id -u)" -ne 0 ]; then
    as_root=(sudo)
    if ! command -v sudo >/dev/null; then
      echo "Please install these packages first: ${missing[*]}" >&2
      return 1
    fi
  fi
  if ! command -v apt-get >/dev/null; then
    echo "Please install what these Debian packages hold: ${missing[*]}" >&2
    return 1
  fi
  echo "Installing these Debian packages, and what they need: ${missing[*]}" >&2
  "${as_root[@]}" apt-get update -qq &&
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
      apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

build_packages=(g++ cmake ninja-build ccache mold libgtest-dev libgmock-dev libbenchmark-dev libxml2-dev
  libxslt1-dev libssl-dev libsqlite3-dev libzint-dev
  qt6-base-dev qt6-svg-dev qt6-qpa-plugins pkgconf libxcb-xtest0-dev libxcb-xkb-dev
  libxkbcommon-x11-dev fonts-dejavu-core)
# Tests with real windows run each on a display of its own.
display_packages=(xvfb xauth openbox x11-xkb-utils xdotool)
check_packages=(clang libclang-rt-dev clang-format python3)

# Configures a preset when that is needed and builds it, or the targets named after it.
build() {
  local preset=$1
  shift
  [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" >"build-$preset.log" 2>&1 || {
    cat "build-$preset.log"
    return 1
  }
  rm -f "build-$preset.log"
  # Where nothing is to be done, nothing is said. Ninja always has its own file to look after, unless that goes
  # by its whole path. So this is done first.
  local folder=$PWD/build/$preset
  ninja -C "$folder" --quiet build.ninja >/dev/null &&
    [[ $(ninja -C "$folder" -f "$folder/build.ninja" -n "$@" 2>&1) == *"no work to do"* ]] ||
    cmake --build --preset "$preset" ${1:+--target "$@"}
}
