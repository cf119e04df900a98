# Sourced by the commands at the root: installs what is missing and builds.
set -euo pipefail
root=$(realpath -- "$(dirname -- "${BASH_SOURCE[0]}")/..")

# What is built stands in the clone, in $builds. Where that can't be written, or has a character in its path that
# CMake, ninja or a search path stumble over, $builds is a folder of the user's own, with a link to the sources.
builds="$root/build" sources=$root odd_characters=$'[][%:;|&<>*?#$`\'"\\\n]'
if ! mkdir -p "$builds" 2>/dev/null || [ ! -w "$builds" ] || [[ $root =~ $odd_characters ]]; then
  builds=~/.cache/qv2d/$(stat -c '%n %i' "$root" | md5sum | head -c 12)
  sources="$builds/sources"
fi

# Debian packages by name, only those that are not there yet.
install_packages() {
  local missing as_root=()
  missing=$(printf '%s\n' "$@" | grep -vxFf <(
    dpkg-query -Wf '${db:Status-Status} ${Package}\n' "$@" 2>/dev/null | sed -n 's/^installed //p'
  )) || return 0
  [ "$(id -u)" -eq 0 ] || as_root=(sudo)
  echo "Installing" $missing >&2
  "${as_root[@]}" apt-get update -q >&2
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get install -qy --no-install-recommends -o DPkg::Lock::Timeout=600 $missing >&2
}

# Says that something is being built, and on a terminal how far that is.
show_progress() {
  local line shown=
  while IFS= read -r line; do
    [[ $line =~ ^\[([0-9]+)/([0-9]+)\]\ (Building|Linking) ]] || continue
    if [ -t 2 ]; then
      printf '\rBuilding: step %s of %s' "${BASH_REMATCH[1]}" "${BASH_REMATCH[2]}" >&2
    elif [ -z "$shown" ]; then
      echo "Building, in ${BASH_REMATCH[2]} steps" >&2
    fi
    shown=1
  done
  [ -z "$shown" ] || [ ! -t 2 ] || echo >&2
}

# Whether $engine is newer than its sources, and can be loaded.
is_ready() {
  [ -z "$(find "$root"/{CMakeLists.txt,data,src} -newer "$engine/Qv2DNode.node" -print -quit 2>&1)" ] &&
    NODE_PATH=$engine node -e 'require("Qv2DNode")' 2>/dev/null
}

# build PRESET TARGET: leaves what it built in $folder, and the engine in $engine. The target "Qv2DNode" is all
# that a script needs; "all" and "fuzzers" need the tests' packages, "bench" those of the benches.
build() {
  local preset=$1 target=$2 wanted=
  # Whoever can't build in the clone still runs the engine that was built there.
  folder="$root/build/$preset" engine="$folder/engine"
  if [ "$target" = Qv2DNode ] && [ "$builds" != "$root/build" ] && is_ready; then return; fi
  folder="$builds/$preset" engine="$folder/engine"
  mkdir -p "$builds"
  [ "$sources" = "$root" ] || ln -sfn "$root" "$sources"
  exec 9>"$builds/lock"  # one build waits for the other
  flock 9

  local packages=(g++ cmake ninja-build rapidjson-dev liblzma-dev libsnappy-dev libfreetype-dev
    hershey-fonts-data fonts-wqy-microhei)
  [ "$preset" = sanitize ] && packages+=(clang libclang-rt-dev)
  case $target in
    all | fuzzers) wanted=QV_TESTS packages+=(libgtest-dev libpolyclipping-dev) ;;
    bench) wanted=QV_BENCH packages+=(libbenchmark-dev libpolyclipping-dev) ;;
  esac
  command -v node >/dev/null || packages+=(nodejs)
  [ "$target" != bench ] || command -v npm >/dev/null || packages+=(npm)
  install_packages "${packages[@]}"

  local node_facts node_include node_abi
  node_facts=$(node -p 'process.versions.modules + " " + require("path").resolve(process.execPath, "../../include/node")')
  node_abi=${node_facts%% *}
  node_include=${node_facts#* }
  # Debian has the headers of its own node in a package of their own.
  [ "$node_include" != /usr/include/node ] || [ -e "$node_include/node.h" ] || install_packages libnode-dev
  if [ ! -e "$node_include/node.h" ]; then
    echo "The headers of $(command -v node) are missing: there is no $node_include/node.h" >&2
    return 1
  fi

  # A build folder knows the place of its sources. In a clone that was moved or copied it begins anew.
  local cache="$folder/CMakeCache.txt" log="$folder/build.log" options=() setting
  grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$sources" "$cache" || rm -rf "$folder"
  # What was switched on once stays on, so that the commands share one folder without undoing each other.
  [ -e "$folder/build.ninja" ] || options=(-DQV_TESTS=OFF -DQV_BENCH=OFF)
  for setting in "NODE_ABI:STRING=$node_abi" "NODE_INCLUDE:PATH=$node_include" ${wanted:+"$wanted:BOOL=ON"}; do
    [ -e "$folder/build.ninja" ] && grep -qxF "$setting" "$cache" || options+=("-D$setting")
  done
  mkdir -p "$folder"
  if ! {
    { [ ${#options[@]} -eq 0 ] || cmake -S "$sources" -B "$folder" --preset "$preset" "${options[@]}"; } &&
      ninja -C "$folder" "$target"
  } 2>&1 | tee "$log" | show_progress; then
    cat "$log" >&2
    return 1
  fi
  [ ! -e "$engine/Qv2DNode.node" ] || touch "$engine/Qv2DNode.node"  # tells `is_ready` when this was
  exec 9>&-
}
