# Sourced by the commands at the root: installs what is missing and builds.
set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# Debian packages by name, only those that are not there yet.
install_packages() {
  local missing=() package
  for package in "$@"; do
    [ -e "/var/lib/dpkg/info/$package.list" ] || [ -e "/var/lib/dpkg/info/$package:amd64.list" ] ||
      missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return
  local as_root=()
  [ "$(id -u)" -eq 0 ] || as_root=(sudo)
  echo "Installing ${missing[*]}" >&2
  "${as_root[@]}" apt-get update -q >&2
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends "${missing[@]}" >&2
}

# build PRESET: leaves the engine in $engine.
build() {
  local preset=$1 folder="$root/build/$1" packages=(g++ cmake ninja-build libgtest-dev libbenchmark-dev rapidjson-dev
    liblzma-dev libsnappy-dev libfreetype-dev hershey-fonts-data fonts-wqy-microhei)
  [ "$preset" = sanitize ] && packages+=(clang libclang-rt-14-dev)
  command -v node >/dev/null || packages+=(nodejs)
  install_packages "${packages[@]}"

  local node_facts node_include node_abi
  node_facts=$(node -p 'process.versions.modules + " " + require("path").resolve(process.execPath, "../../include/node")')
  node_abi=${node_facts%% *}
  node_include=${node_facts#* }
  [ -e "$node_include/node.h" ] || install_packages libnode-dev

  if ! [ -e "$folder/build.ninja" ] || [ "$(cat "$folder/node_abi" 2>/dev/null)" != "$node_abi $node_include" ]; then
    cmake -S "$root" --preset "$preset" -DNODE_ABI="$node_abi" -DNODE_INCLUDE="$node_include" >&2
    echo "$node_abi $node_include" >"$folder/node_abi"
  fi
  local log="$folder/build.log"
  if ! ninja -C "$folder" >"$log" 2>&1; then
    cat "$log" >&2
    return 1
  fi
  engine="$folder/engine"
}
