/*
 * Checks locks that are held by name across processes, and the child processes a client starts.
 * Work that has to die with its process runs in a fork that reports one number through a pipe and
 * is then killed. The last test moves the meeting place of the programs by changing the
 * environment, and restores it at the end.
 */
#include "ZQClient/core/NamedLock.h"

#include <doctest/doctest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <thread>
#include <vector>

#include "ZQClient/core/ChildProcess.h"
#include "ZQClient/data/ipc/RuntimeFolder.h"

namespace {

// Runs in a process of its own, which is then killed.
template <class Work>
int InKilledProcess(Work work)
{
    int ends[2];
    REQUIRE(pipe(ends) == 0);
    const pid_t process = fork();
    if (process == 0) {
        // The child reports first and then sleeps in pause, so it still holds what it took when
        // SIGKILL comes and no destructor runs.
        const int result = work();
        if (write(ends[1], &result, sizeof(result)) == sizeof(result))
            pause();
        _exit(1);
    }
    int result = -1;
    CHECK(read(ends[0], &result, sizeof(result)) == sizeof(result));
    kill(process, SIGKILL);
    // Once the child is reaped it is surely gone, so callers can test at once what its death has
    // freed.
    waitpid(process, nullptr, 0);
    close(ends[0]);
    close(ends[1]);
    return result;
}

bool Lives(int process)
{
    // Signal 0 delivers nothing and only asks whether the process exists.
    return kill(process, 0) == 0;
}

} // namespace

TEST_CASE("A name has one holder, and is free again when that is killed")
{
    CNamedLock mine, other;
    CHECK(mine.Take(kInstanceLock));
    CHECK_FALSE(other.Take(kInstanceLock));
    CHECK(other.Take(kInstallerLock));
    const auto try_it = [] { return int(CNamedLock().Take(kInstanceLock)); };
    CHECK(InKilledProcess(try_it) == 0);
    mine.Release();
    // The lock is never deleted, so only the death of the process can free it for the Take below.
    CHECK(InKilledProcess([] { return int((new CNamedLock)->Take(kInstanceLock)); }) == 1);
    CHECK(mine.Take(kInstanceLock));
}

TEST_CASE("A preview ends with a client that is killed")
{
    const int preview = InKilledProcess([] { return StartChildProcess({"/bin/sleep", "100"}); });
    REQUIRE(preview > 0);
    // The preview is no child of this process and can't be waited for, so it is polled for about 2
    // s.
    for (int i = 0; i < 200 && Lives(preview); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    CHECK_FALSE(Lives(preview));
    CHECK(StartChildProcess({"/no/such/program"}) == 0);
}

TEST_CASE("What is written after a preview was started is written at once, not page by page")
{
    constexpr std::size_t kPage = 4096;
    constexpr std::size_t kPages = 5000;
    std::vector<char> memory(kPages * kPage, 'a');
    CHECK(StartChildProcess({"/bin/true"}));
    rusage before, after;
    getrusage(RUSAGE_THREAD, &before);
    for (std::size_t i = 0; i < kPages; ++i)
        ++memory[i * kPage];
    getrusage(RUSAGE_THREAD, &after);
    // If the start had left the memory copy-on-write, each of the 5000 pages would fault at its
    // first write.
    CHECK(after.ru_minflt - before.ru_minflt < 100);
}

TEST_CASE("Whoever takes the common name for the programs' meeting place first keeps nobody from starting")
{
    const std::string session = std::getenv("XDG_RUNTIME_DIR");
    const std::string taken = "/tmp/vemo-" + std::to_string(geteuid());
    unsetenv("XDG_RUNTIME_DIR");
    mkdir(taken.c_str(), 0700);
    // The mode is set apart from mkdir because the folder may exist already and the umask can't
    // alter chmod.
    chmod(taken.c_str(), 0755);
    const std::string place = ipc::GetRuntimeFolder();
    CNamedLock mine;
    CHECK(mine.Take(kInstanceLock));
    CHECK_FALSE(CNamedLock().Take(kInstanceLock));
    chmod(taken.c_str(), 0700);
    rmdir(taken.c_str()); // stays when it holds something
    setenv("XDG_RUNTIME_DIR", session.c_str(), 1);
    CHECK(place.starts_with(std::getenv("XDG_DATA_HOME")));
}
