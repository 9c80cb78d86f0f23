/*
 * Runs rounds of random steps against the client until the time is over, and keeps the evidence of
 * each finding. The rounds live in a child process, while the parent holds the private folders,
 * passes signals on and turns the child's end into an exit code. A Run goes on from round to round
 * until something throws; then its state is saved and the next round begins with a new one. Seed,
 * round and step fix the dice.
 */
#define DOCTEST_CONFIG_IMPLEMENT // for what is shared with tests/e2e
#include <doctest/doctest.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <optional>

#include <sys/wait.h>

#include "tests/bench/Measure.h"
#include "tests/e2e/ClientFiles.h"
#include "tests/soak/Run.h"

namespace fs = std::filesystem;

namespace {

// The child's process id, global because the signal handler can capture nothing.
pid_t life = 0;

// Beside the program: a picture, the steps, and what the programs have said.
fs::path Keep(soak::Run& run, const std::string& name, const fs::path& home)
{
    // Beside the program and not under home, which belongs to the private folders and goes with
    // them.
    const fs::path kept = fs::read_symlink("/proc/self/exe").parent_path() / "soaked" / name;
    fs::create_directories(kept);
    run.viewer.screen.Look().Save(kept / "screen.png");
    // SQLite may hold the latest changes only in the -wal file, so the database is copied together
    // with it.
    for (const fs::path& file :
         {home / "steps", home / "output", e2e::DataFolder() / "zqclient.db", e2e::DataFolder() / "zqclient.db-wal"})
        if (fs::exists(file))
            fs::copy_file(file, kept / file.filename(), fs::copy_options::overwrite_existing);
    packages::WriteFile(kept / "requests", serialize(run.Requests()));
    if (fs::exists(e2e::DataFolder() / "DMP"))
        fs::copy(e2e::DataFolder() / "DMP", kept, fs::copy_options::overwrite_existing);
    std::string windows;
    for (const desktop::Element& window : run.viewer.reader.Windows()) {
        windows += window.Id();
        for (const char* state : {"showing", "iconified", "active", "modal"})
            windows += window.Has(state) ? std::string(" ") + state : "";
        windows += "\n";
    }
    packages::WriteFile(kept / "windows", windows);
    packages::WriteFile(kept / "log", e2e::ReadLog("INFO"));
    return kept;
}

// Returns the number of findings. After each the viewer gets a new computer.
int Live(int seconds, unsigned seed, unsigned first_round, const fs::path& home)
{
    // Kept before stdout and stderr turn to the file; findings and the last count still reach the
    // terminal through it.
    const int terminal = dup(STDOUT_FILENO);
    if (std::freopen((home / "output").c_str(), "w", stdout))
        dup2(STDOUT_FILENO, STDERR_FILENO);
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    // The 0 leaves a value alone that the caller has already set.
    setenv("ASAN_OPTIONS", "detect_leaks=0:quarantine_size_mb=8:alloc_dealloc_mismatch=0", 0); // for the programs
    setenv("UBSAN_OPTIONS", "print_stacktrace=1:halt_on_error=1", 0);
    const e2e::Browser browser;
    doctest::Context words; // so that those of tests/e2e end a round, too
    words.setAsDefaultForAssertsOutOfTestCases();
    words.setAssertHandler([](const doctest::AssertData& claim) { throw std::runtime_error(claim.m_expr); });
    constexpr const char* accounts[] = {"mira@example.org", "tor@example.org", "", "tor@example.org"};
    constexpr const char* films[] = {"mkv", "m3u8", "mkv", "m3u8?seconds=10&open"};
    std::optional<soak::Run> run;
    unsigned round = first_round;
    int findings = 0;
    // The time is looked at only between rounds, so a round that has begun is finished.
    for (; std::chrono::steady_clock::now() < end; ++round) {
        const bool is_new = !run;
        // A new Run opens the file of steps afresh and empties it; until then the steps of several
        // rounds follow one another there.
        if (is_new)
            run.emplace(home / "steps");
        try {
            run->Say("round " + std::to_string(round));
            if (is_new)
                run->Begin(accounts[(seed + round) % std::size(accounts)], films[seed % std::size(films)]);
            // Between 5 and 25 steps. With seed 6 and round 9 there are 5 + 15 % 21 = 20; a new
            // Run would then take account 15 % 4 = 3 and films 6 % 4 = 2.
            for (unsigned step = 0; step < 5 + (seed + round) % 21; ++step) {
                soak::Dice dice{seed, round, step};
                TakeStep(*run, dice);
            }
            CheckAll(*run);
        } catch (const std::exception& wrong) {
            ++findings;
            // Written before Keep, so that the copied steps end with the finding. The reset comes
            // last, since Keep still reads the screen, the service and the windows.
            run->Say(std::string("FOUND ") + wrong.what());
            const fs::path kept = Keep(*run, std::to_string(seed) + "-" + std::to_string(round), home);
            dprintf(terminal, "round %u: %s (%s)\n", round, wrong.what(), kept.c_str());
            run.reset();
        }
    }
    dprintf(terminal, "%u rounds, %d findings\n", round - first_round, findings);
    return findings;
}

} // namespace

int main(int count, char** values)
{
    if (count < 3) {
        std::fputs("soak SECONDS SEED [ROUND]\n", stderr);
        return 2;
    }
    // Only ROUND can be absent here, and it then counts as 0.
    const auto number = [&](int i) { return i < count ? std::atoi(values[i]) : 0; };
    // In a process of its own: however it ends, its folders go.
    const bench::PrivateFolders folders;
    life = fork();
    // _Exit runs no destructors, so the child leaves the folders to the parent. The count becomes
    // 0 or 1, because an exit code keeps only eight bits and 256 findings would look like none.
    if (life == 0)
        std::_Exit(Live(number(1), static_cast<unsigned>(number(2)), static_cast<unsigned>(number(3)), folders.Path()) >
                   0);
    // The parent outlives these signals: it ends the child and then goes on to wait and clear its
    // folders.
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        std::signal(signal, [](int) { kill(life, SIGTERM); });
    int status = 0;
    // A signal can interrupt the wait, which then returns -1, so it is asked again until the child
    // is reaped.
    while (waitpid(life, &status, 0) != life) {
    }
    sleep(1); // its programs end with it, and write until then
    if (WIFEXITED(status))
        return WEXITSTATUS(status);
    std::fputs("the test itself ended by a signal\n", stderr);
    return 1;
}
