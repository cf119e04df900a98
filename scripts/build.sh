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

# Shows how far a build is, on a terminal and when there is something to compile.
show_progress() {
  local line shown=
  while IFS= read -r line; do
    [[ -t 2 && $line =~ ^\[([0-9]+)/([0-9]+)\]\ (Building|Linking) ]] || continue
    printf '\rBuilding: step %s of %s' "${BASH_REMATCH[1]}" "${BASH_REMATCH[2]}" >&2
    shown=1
  done
  [ -z "$shown" ] || echo >&2
}

# build PRESET TARGET: leaves the engine in $engine. The target "Qv2DNode" is all that a script needs; "all" and
# "fuzzers" need the tests' packages, "bench" those of the benches.
build() {
  local preset=$1 target=$2 folder="$root/build/$1" wanted=
  local packages=(g++ cmake ninja-build rapidjson-dev liblzma-dev libsnappy-dev libfreetype-dev
    hershey-fonts-data fonts-wqy-microhei)
  [ "$preset" = sanitize ] && packages+=(clang libclang-rt-dev)
  case $target in
    all | fuzzers) wanted=QV_TESTS packages+=(libgtest-dev) ;;
    bench) wanted=QV_BENCH packages+=(libbenchmark-dev) ;;
  esac
  command -v node >/dev/null || packages+=(nodejs)
  install_packages "${packages[@]}"

  local node_facts node_include node_abi
  node_facts=$(node -p 'process.versions.modules + " " + require("path").resolve(process.execPath, "../../include/node")')
  node_abi=${node_facts%% *}
  node_include=${node_facts#* }
  [ -e "$node_include/node.h" ] || install_packages libnode-dev

  # What was switched on once stays on, so that the commands share one folder without undoing each other.
  local log="$folder/build.log" options=() setting
  [ -e "$folder/build.ninja" ] || options=(-DQV_TESTS=OFF -DQV_BENCH=OFF)
  for setting in "NODE_ABI:STRING=$node_abi" "NODE_INCLUDE:PATH=$node_include" ${wanted:+"$wanted:BOOL=ON"}; do
    [ -e "$folder/build.ninja" ] && grep -qxF "$setting" "$folder/CMakeCache.txt" || options+=("-D$setting")
  done
  mkdir -p "$folder"
  if ! {
    { [ ${#options[@]} -eq 0 ] || cmake -S "$root" --preset "$preset" "${options[@]}"; } && ninja -C "$folder" "$target"
  } 2>&1 | tee "$log" | show_progress; then
    cat "$log" >&2
    return 1
  fi
  engine="$folder/engine"
}
