/*
 * Two CPreviewMemory objects share one pair of files, the client creating them and the program
 * opening them, while a forked process holds the mutex between them.
 */
#include <doctest/doctest.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "SimplePlayer/preview/PreviewMemory.h"

TEST_CASE("The memory is its user's alone, and nobody waits for a holder that is stopped or dead")
{
    namespace fs = std::filesystem;
    const fs::path folder = std::getenv("XDG_RUNTIME_DIR");
    CPreviewMemory client, program;
    CHECK(program.Open(folder / "memory", folder / "mutex") == CPreviewMemory::MemoryNotOpened);
    REQUIRE(client.Create(folder / "memory", folder / "mutex") == CPreviewMemory::None);
    REQUIRE(program.Open(folder / "memory", folder / "mutex") == CPreviewMemory::None);
    for (const char* name : {"memory", "mutex"})
        CHECK(fs::status(folder / name).permissions() == (fs::perms::owner_read | fs::perms::owner_write));

    const pid_t holder = fork();
    if (holder == 0) {
        // The lock is taken directly in the mapped file, and the process stops while holding it.
        void* mutex =
            mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED, open((folder / "mutex").c_str(), O_RDWR), 0);
        pthread_mutex_lock(static_cast<pthread_mutex_t*>(mutex));
        raise(SIGSTOP);
        _exit(0);
    }
    // WUNTRACED returns as soon as the child has stopped, so the mutex is surely held when
    // Write(1) is tried.
    waitpid(holder, nullptr, WUNTRACED);
    CHECK_FALSE(client.Write(1));
    kill(holder, SIGKILL);
    waitpid(holder, nullptr, 0);
    CHECK_FALSE(client.Write(2)); // it may have left half a record

    int read = 0;
    // One refused write is enough to recover from the dead holder.
    CHECK(client.Write(3));
    CHECK(program.Read(read));
    CHECK(read == 3);
}
