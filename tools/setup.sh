# shellcheck shell=bash
# What ./play, ./check and ./install-sample share: packages and the build, below the checkout $root. They are quiet
# unless they have something to do, and write to standard error only.

# Somebody who may only read the checkout builds in a cache folder of their own.
# shellcheck disable=SC2154
build=$root/build
if [ ! -w "$root" ] || { [ -e "$build" ] && [ ! -w "$build" ]; }; then
    build=${XDG_CACHE_HOME:-$HOME/.cache}/zantorplayer/$(printf %s "$root" | cksum | tr ' ' -)
fi

say() { echo "$@" >&2; }

# missing_packages: prints the packages of tools/packages.txt that aren't installed.
missing_packages() {
    dpkg-query -W -f '${db:Status-Status} ${Package}\n' | awk '
        { sub(/#.*/, "") }
        FNR == NR { if ($1 == "installed") there[$2] = 1; next }
        NF && !there[$1] && !there[$3] { print $1 } # either one of "a | b" will do' - "$root/tools/packages.txt"
}

# as_root command…: with sudo, or with root's password. Who gave root one while installing Debian may not use sudo.
as_root() {
    if [ "$(id -u)" = 0 ]; then
        "$@"
    elif command -v sudo >/dev/null && sudo true; then
        sudo "$@"
    else
        say "As root, then:"
        # Root's programs aren't in a user's path.
        # shellcheck disable=SC2016
        su -c 'PATH=$PATH:/usr/sbin:/sbin exec "$0" "$@"' -- root "$@"
    fi
}

# packages_state: changes with the list and with what is installed here. A copied stamp differs, to the nanosecond.
packages_state() { stat -c %z "$root/tools/packages.txt" /var/lib/dpkg/status; }

install_packages() {
    local stamp=$build/packages.stamp log=$build/packages.log missing
    # On other systems the packages have other names, and CMake tells what it doesn't find.
    command -v dpkg-query >/dev/null || return 0
    [ "$(cat "$stamp" 2>/dev/null)" = "$(packages_state)" ] && return 0

    mapfile -t missing < <(missing_packages)
    if [ ${#missing[@]} -gt 0 ]; then
        say "Installing Debian packages, which takes some minutes: ${missing[*]}"
        # Package lists that are missing or out of date show when the packages are fetched. Services that a package
        # starts mustn't inherit the lock of set_up.
        as_root env DEBIAN_FRONTEND=noninteractive sh -c '
            exec </dev/null 2>&1
            apt-get --download-only "$@" || apt-get update
            apt-get "$@"' sh -q -o DPkg::Lock::Timeout=600 install -y --no-remove --no-install-recommends \
            "${missing[@]}" >"$log" 9>&- || {
            cat "$log" >&2
            say "Installing the packages failed. As root: apt-get install ${missing[*]}"
            return 1
        }
    fi
    packages_state >"$stamp"
}

# Keeps Ninja's output in a file and shows how far it is: one line that counts up on a terminal, a line for every
# tenth part elsewhere.
show_progress() {
    local line count total tenth=-1
    while IFS= read -r line; do
        echo "$line"
        [[ $line =~ ^\[([0-9]+)/([0-9]+)\]\ (Building|Linking|Generating) ]] || continue
        count=${BASH_REMATCH[1]} total=${BASH_REMATCH[2]}
        if [ -t 2 ]; then
            printf '\rBuilding: %d of %d ' "$count" "$total" >&2
        elif ((count * 10 / total > tenth)); then
            say "Building: $count of $total"
        fi
        tenth=$((count * 10 / total))
    done >"$1"
    if [ -t 2 ] && [ $tenth -ge 0 ]; then echo >&2; fi
}

# build_targets target…: brings them up to date.
build_targets() {
    local log=$build/build.log
    # A checkout that was moved or copied brings a build that belongs to the old place.
    if [ ! -e "$build/build.ninja" ] ||
        ! grep -qxF "CMAKE_HOME_DIRECTORY:INTERNAL=$root" "$build/CMakeCache.txt"; then
        rm -f "$build"/.ninja_* # they name files of that place, which this user may not be allowed to look at
        (cd "$root" && cmake --fresh --preset release -B "$build") >"$log" 2>&1 || {
            cat "$log" >&2
            return 1
        }
    fi
    ninja -C "$build" "$@" 2>&1 </dev/null | show_progress "$log"
    [ "${PIPESTATUS[0]}" = 0 ] || {
        # Other compilers finish after the first failure; their lines say nothing new.
        grep -v '^\[' "$log" >&2
        say "The build failed. Everything it said is in $log"
        return 1
    }
}

# set_up target…: packages, then the build. One at a time: two builds in one folder would spoil it.
set_up() {
    [ "$(uname -m)" = x86_64 ] || { say "This is for x86-64 machines, and yours is $(uname -m)."; return 1; }
    [ -d "$build" ] || mkdir -p "$build" || return 1
    { flock 9 && install_packages && build_targets "$@"; } 9>"$build/setup.lock"
}
