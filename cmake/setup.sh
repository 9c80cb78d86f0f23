# What run, test and bench share. Sourced in the project's folder.

say() { printf '==> %s\n' "$*" >&2; }

install_packages() {
    local missing
    missing=$(dpkg-query -W -f='${Package} ${db:Status-Status}\n' $(cat packages.txt) 2>/dev/null |
        awk '$2 == "installed" {print $1}' | sort | comm -13 - <(sort packages.txt)) || true
    [ -n "$missing" ] || return 0
    say "Installing packages: $(echo $missing)"
    local root=()
    [ "$(id -u)" = 0 ] || root=(sudo)
    "${root[@]}" apt-get update -qq
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing >/dev/null
}

# build PRESET: everything, quickly when nothing changed.
build() {
    folder=build
    [ "$1" = release ] || folder=build/$1
    say "Building ($1) in $folder"
    [ -f "$folder/build.ninja" ] || cmake --preset "$1" >"$folder.configure.log" 2>&1 || { mkdir -p build; cmake --preset "$1" >&2; }
    cmake --build "$folder" >&2
}

run_tests() {
    say "Running the tests${1:+ that match $1}"
    export ASAN_OPTIONS="detect_leaks=1:abort_on_error=0:detect_stack_use_after_return=0"
    export UBSAN_OPTIONS="print_stacktrace=1:halt_on_error=1"
    export LSAN_OPTIONS="suppressions=$PWD/tests/support/leaks.supp:print_suppressions=0"
    ctest --test-dir build/sanitized --output-on-failure --parallel "$(nproc)" --no-tests=error ${1:+-R "$1"}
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

start() {
    say "Nothing to start yet"
}
