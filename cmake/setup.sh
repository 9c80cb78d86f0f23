# What run, test and bench share. Sourced in the project's folder.

say() { printf '==> %s\n' "$*" >&2; }

# Shows what a command said only when it fails.
quietly() {
    local log
    log=$(mktemp)
    if "$@" >"$log" 2>&1; then
        rm -f "$log"
    else
        cat "$log" >&2
        rm -f "$log"
        return 1
    fi
}

# install_packages NAME...: those that are missing. Apt shows what comes and how far it is. With ONE|OTHER either will do.
install_packages() {
    local installed name one missing=() root=()
    installed=" $(dpkg-query -W -f='${db:Status-Status} ${Package}\n' | sed -n 's/^installed //p' | tr '\n' ' ')"
    for name; do
        for one in ${name//|/ }; do
            [[ $installed != *" $one "* ]] || continue 2
        done
        missing+=("$name")
    done
    [ ${#missing[@]} != 0 ] || return 0
    say "Installing packages, which takes some minutes the first time:" "${missing[@]}"
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || { say "This needs root or sudo"; return 1; }
        root=(sudo)
    fi
    quietly "${root[@]}" apt-get update
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get satisfy -y --no-install-recommends \
        "$(printf '%s,' "${missing[@]}")" >&2
}

# build PRESET [FOLDER...]: everything, or what is made in these folders; quickly when nothing changed.
build() {
    local preset=$1 folder=build
    shift
    [ "$preset" = release ] || folder=build/$preset
    say "Building ($preset) in $folder"
    [ -f "$folder/build.ninja" ] || quietly cmake --preset "$preset"
    cmake --build "$folder" ${1:+--target "${@/%//all}"} >&2
}

# build_with_tests FOLDER: for speed, what is made in this folder of the tests.
build_with_tests() {
    install_packages $(cat packages.txt tests/packages.txt)
    quietly cmake --preset release -DVEMO_TESTS=ON
    build release "$1"
}

# The folders of all programs and libraries, without the tests.
rooms() {
    local file
    for file in */CMakeLists.txt; do
        [ "$file" = tests/CMakeLists.txt ] || dirname "$file"
    done
}

# run_tests [NAME [CASE]]: all, those whose name matches, or of these only the case.
run_tests() {
    local name=${1:-} case=${2:-}
    say "Running the tests${name:+ that match $name}${case:+, only \"$case\"}"
    # The engine's reader of films in pieces frees what it has made with new.
    export ASAN_OPTIONS="detect_leaks=1:abort_on_error=0:detect_stack_use_after_return=0:alloc_dealloc_mismatch=0"
    export UBSAN_OPTIONS="print_stacktrace=1:halt_on_error=1"
    export LSAN_OPTIONS="suppressions=$PWD/tests/support/leaks.supp:print_suppressions=0"
    # A plain comma would begin the name of another case.
    [ -z "$case" ] || export VEMO_TEST_CASE="*$(sed 's/[\\,]/\\&/g' <<<"$case")*"
    if ! ctest --test-dir build/sanitized --output-on-failure --parallel "$(nproc)" --no-tests=error \
        ${name:+-R "$name"}; then
        # Once more at the end: a log on its way to somebody may have lost its middle.
        say "What failed:"
        grep -aE -A 2 '^[^ ]+:[0-9]+: (FATAL )?ERROR|^SUMMARY: ' build/sanitized/Testing/Temporary/LastTest.log >&2 || true
        return 1
    fi
    # Tests without the case are skipped, which is no failure to ctest.
    if [ -n "$case" ] && ! grep -q '^Test Passed' build/sanitized/Testing/Temporary/LastTest.log; then
        say "There is no such case"
        return 1
    fi
}

run_benches() {
    local program
    for program in build/bench-*; do
        [ -x "$program" ] || continue
        [[ "$(basename "$program")" == *"${1:-}"* ]] || continue
        say "$(basename "$program")"
        "$program"
    done
}

has_display() { [ -n "${DISPLAY:-}" ] && xdotool getdisplaygeometry >/dev/null 2>&1; }

virtual_desktop_packages() { echo dbus-daemon imagemagick openbox picom xvfb; }

# A desktop that nobody sees, with a window manager and a compositor; it ends with this script.
start_virtual_desktop() {
    local number
    exec {number}< <(exec Xvfb -displayfd 1 -screen 0 1600x900x24 -nolisten tcp -noreset 2>/dev/null)
    background+=($!)
    read -r DISPLAY <&"$number"
    export DISPLAY=:$DISPLAY
    openbox --sm-disable >/dev/null 2>&1 &
    background+=($!)
    picom --config /dev/null --backend xrender >/dev/null 2>&1 &
    background+=($!)
    if [ -z "${DBUS_SESSION_BUS_ADDRESS:-}" ]; then
        exec {number}< <(exec dbus-daemon --session --nofork --print-address 2>/dev/null)
        background+=($!)
        read -r DBUS_SESSION_BUS_ADDRESS <&"$number"
        export DBUS_SESSION_BUS_ADDRESS
    fi
}

# The service that the client talks to; its first line says that it is ready.
start_standin() {
    local lines address
    say "Starting the stand-in for the service"
    # Not where the operator's own file lies.
    export VEMO_SERVICE_FILE=$PWD/build/config/service.json
    exec {lines}< <(exec build/vemo-standin --port 0 --draw-ahead --config "$VEMO_SERVICE_FILE")
    background+=($!)
    read -r address <&"$lines" || { say "The stand-in did not start"; return 1; }
    say "It answers at $address"
}

# The clients that descend from this script. One that starts itself again, in another language, is not its child.
running_clients() {
    local file
    for file in $(grep -lszx "VEMO_RUN=$$" /proc/[0-9]*/environ); do
        [ ! "${file%environ}exe" -ef build/VemoClient ] || basename "$(dirname "$file")"
    done
}

# start [gallery]: the client with a stand-in for its service, or the toolkit's controls.
start() {
    local program=build/VemoClient
    background=()
    export VEMO_RUN=$$
    trap 'kill $(running_clients) "${background[@]}" 2>/dev/null || true' EXIT
    if [ "${1:-}" = gallery ]; then
        program=build/gallery
    else
        start_standin
    fi
    if has_display; then
        say "Starting $program"
        "$program" "${@:2}"
        while [ -n "$(running_clients)" ]; do sleep 1; done
        return
    fi
    start_virtual_desktop
    say "No display: $program runs on a virtual one, and build/vemo.png shows it. Ctrl+C ends it."
    "$program" "${@:2}" &
    local running=$!
    background+=("$running")
    while sleep 3 && { kill -0 "$running" 2>/dev/null || [ -n "$(running_clients)" ]; }; do
        import -window root build/vemo.new.png && mv build/vemo.new.png build/vemo.png
    done
    wait "$running"
}

# scan [MORE]: opens the address in the code that a client shows, with MORE behind it.
scan() {
    local folder window address
    install_packages curl imagemagick xdotool zbar-tools
    folder=$(mktemp -d)
    if has_display; then
        for window in $(xdotool search --onlyvisible --class vemo); do
            import -window "$window" "$folder/$window.png"
        done
    else
        cp build/vemo.png "$folder"
    fi
    address=$(zbarimg -q --raw --nodbus "$folder"/*.png | head -n 1)
    rm -r "$folder"
    [ -n "$address" ] || { say "There is no code to be seen"; return 1; }
    curl -ksS "$address$1"
}
