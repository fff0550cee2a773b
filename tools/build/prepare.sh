# Sourced by ./play and ./check: installs missing packages and builds a preset.

packages=(g++ cmake ninja-build ccache pkg-config libsdl2-dev libpulse-dev libfreetype-dev libfontconfig-dev libvorbis-dev
          libavformat-dev libavcodec-dev libswscale-dev libswresample-dev libimgui-dev libx11-dev fonts-ipafont-gothic libpng-dev
          xvfb xdotool libgtest-dev libgmock-dev libbenchmark-dev libpixman-1-dev libluajit-5.1-dev)
[ "$(uname -m)" = x86_64 ] && packages+=(libasmjit-dev)  # scripts as machine code

install_packages() {
  local missing=() name
  for name in "${packages[@]}"; do
    [ "$(dpkg-query -W -f='${db:Status-Status}' "$name" 2>/dev/null)" = installed ] || missing+=("$name")
  done
  [ ${#missing[@]} -eq 0 ] && return 0
  echo "Installing: ${missing[*]}"
  local rights=()
  [ "$(id -u)" = 0 ] || rights=(sudo)
  "${rights[@]}" apt-get update -qq &&
    "${rights[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null &&
    return 0
  echo "Please install these packages as root, then start again: ${missing[*]}" >&2
  return 1
}

# build PRESET [TARGET...]; 3 when somebody else has built there, whose files cannot be replaced
build() {
  local preset=$1 target targets=() top=build locked=
  shift
  [ -d build ] || top=.
  if [ -d "build/$preset" ]; then
    locked=$(find "build/$preset" ! -writable -print -quit)
  elif [ ! -w $top ]; then
    locked=$top
  fi
  if [ -n "$locked" ]; then
    echo "Nothing can be built here: '$locked' belongs to $(stat -c %U "$locked")." >&2
    echo "To make it yours: sudo chown -R $(id -un) '$(realpath $top)'" >&2
    return 3
  fi
  for target in "$@"; do targets+=(--target "$target"); done
  [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" >/dev/null || return 1
  cmake --build "build/$preset" "${targets[@]}"
}
