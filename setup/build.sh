# Installs missing packages and builds. ./run, ./test and ./bench source this file.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

# One compiler needs up to 1.5 GB, so a computer with little memory builds fewer files at a time.
memory_gb=$(awk '/^MemTotal/ { print int($2 / 1048576) }' /proc/meminfo)
jobs=$((memory_gb * 2 / 3))
((jobs >= 1)) || jobs=1
((jobs <= $(nproc))) || jobs=$(nproc)
export CMAKE_BUILD_PARALLEL_LEVEL=${CMAKE_BUILD_PARALLEL_LEVEL:-$jobs}

# Here corepack installs npm, in the version that corepack knows.
own_programs=${XDG_CACHE_HOME:-$HOME/.cache}/orvane/bin
export PATH=$PATH:$own_programs COREPACK_DEFAULT_TO_LATEST=0

# install_missing LISTS...
install_missing() {
    if ! command -v apt-get >/dev/null; then
        echo "This is no Debian system: install what these files name yourself: $*" >&2
        return
    fi
    local missing
    missing=$(comm -13 \
        <(dpkg-query -W -f '${db:Status-Status} ${Package}\n' | sed -n 's/^installed //p' | sort -u) \
        <(sort -u "$@"))
    # npm fetches the source of both model runtimes and the hand models, once. An npm from elsewhere will do, because
    # Debian's package would not fit beside it.
    local needs_npm=
    command -v npm >/dev/null ||
        { setup/model-runtime --is-built && setup/speech-runtime --is-built && setup/hand-models --is-there; } ||
        needs_npm=yes
    [ -n "$missing$needs_npm" ] || return 0

    local as_root=()
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || { echo "Run this once as root, or install sudo." >&2; exit 1; }
        as_root=(sudo)
    fi
    local apt=("${as_root[@]}" env DEBIAN_FRONTEND=noninteractive
        apt-get -qq -o Acquire::Retries=3 -o DPkg::Lock::Timeout=600)
    # The old package lists may suffice, so a failed update does not stop the installation.
    "${apt[@]}" update </dev/null || true
    # Debian's own npm brings hundreds of packages. Debian 13 also has corepack, which fetches the original npm.
    if [ -n "$needs_npm" ]; then
        if apt-cache show node-corepack >/dev/null 2>&1; then missing+=" node-corepack"; else missing+=" npm"; fi
    fi
    echo "Installing Debian packages:" $missing
    "${apt[@]}" install -y --no-install-recommends $missing </dev/null
    if [ -n "$needs_npm" ] && ! command -v npm >/dev/null; then
        mkdir -p "$own_programs"
        corepack enable --install-directory "$own_programs" npm
    fi
}

# build PRESET [TARGET]. Orvane alone needs less than its tests and benchmarks.
build() {
    if [ "${2:-}" = orvane ]; then
        install_missing setup/packages.txt
    else
        install_missing setup/packages.txt setup/packages-tests.txt
    fi
    cmake --preset "$1" >/dev/null
    cmake --build --preset "$1" ${2:+--target "$2"}
}
