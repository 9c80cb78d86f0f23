/*
 * Passes records between two processes through a mapped file, guarded by a mutex that lies in a
 * second mapped file. Create makes both files anew and initialises the mutex. Open only maps what
 * is there, so it has to come after Create is done. Reading and writing both go through Copy,
 * which waits a fifth of a second at most for the lock.
 */
#include "SimplePlayer/preview/PreviewMemory.h"

#include <fcntl.h>
#include <pthread.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <ctime>

namespace {

constexpr long kSecond = 1'000'000'000;
constexpr long kPatience = kSecond / 5; // the other side holds the mutex for one copy

// pthread_mutex_timedlock takes an absolute CLOCK_REALTIME time with less than a second of
// nanoseconds. At 10 s and 900,000,000 ns the sum is 1,100,000,000 ns, which becomes 11 s and
// 100,000,000 ns.
timespec Deadline()
{
    timespec time{};
    clock_gettime(CLOCK_REALTIME, &time);
    time.tv_nsec += kPatience;
    return {time.tv_sec + time.tv_nsec / kSecond, time.tv_nsec % kSecond};
}

} // namespace

void CPreviewMemory::Unmap::operator()(void* view) const
{
    munmap(view, kSize);
}

CPreviewMemory::Failure CPreviewMemory::Map(const std::string& file, bool create, View& view)
{
    // O_EXCL fails on an existing name, so the old one goes first. A process that still maps the
    // old file keeps that one and does not see the new.
    if (create)
        unlink(file.c_str());
    const int descriptor = open(file.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW | (create ? O_CREAT | O_EXCL : 0), 0600);
    if (descriptor < 0)
        return MemoryNotOpened;
    // A page that the file does not have, on a full disk too, would end the process that touches it.
    struct stat status;
    // posix_fallocate returns its error instead of setting errno, so it is stored there by hand.
    // Without create, the file must already have its 16384 bytes.
    const bool is_whole = (!create || (errno = posix_fallocate(descriptor, 0, kSize)) == 0) &&
                          fstat(descriptor, &status) == 0 && status.st_size >= static_cast<off_t>(kSize);
    void* address = is_whole ? mmap(nullptr, kSize, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0) : MAP_FAILED;
    // The mapping outlives the descriptor.
    close(descriptor);
    if (address == MAP_FAILED)
        return MemoryNotMapped;
    view.reset(address);
    return None;
}

CPreviewMemory::Failure CPreviewMemory::MapBoth(const std::string& memory_file, const std::string& mutex_file,
                                                bool create)
{
    if (const Failure failure = Map(memory_file, create, memory_))
        return failure;
    // Either failure of Map becomes MutexNotOpened here, so the caller can tell which file it was.
    return Map(mutex_file, create, mutex_) ? MutexNotOpened : None;
}

CPreviewMemory::Failure CPreviewMemory::Create(const std::string& memory_file, const std::string& mutex_file)
{
    if (const Failure failure = MapBoth(memory_file, mutex_file, true))
        return failure;
    pthread_mutexattr_t kind;
    pthread_mutexattr_init(&kind);
    pthread_mutexattr_setpshared(&kind, PTHREAD_PROCESS_SHARED);
    // Robust, so that a lock whose holder died gives EOWNERDEAD to the next one instead of staying
    // locked.
    pthread_mutexattr_setrobust(&kind, PTHREAD_MUTEX_ROBUST);
    errno = pthread_mutex_init(static_cast<pthread_mutex_t*>(mutex_.get()), &kind);
    pthread_mutexattr_destroy(&kind);
    return errno ? MutexNotOpened : None;
}

CPreviewMemory::Failure CPreviewMemory::Open(const std::string& memory_file, const std::string& mutex_file)
{
    return MapBoth(memory_file, mutex_file, false);
}

bool CPreviewMemory::Copy(void* to, const void* from, std::size_t size)
{
    auto* mutex = static_cast<pthread_mutex_t*>(mutex_.get());
    if (!mutex)
        return false;
    const timespec deadline = Deadline();
    const int error = pthread_mutex_timedlock(mutex, &deadline);
    if (error == 0)
        std::memcpy(to, from, size);
    // The lock is held in this case too, but nothing was copied. The mutex must be marked
    // consistent before the unlock, or it could not be locked again.
    if (error == EOWNERDEAD) // it is ours all the same
        pthread_mutex_consistent(mutex);
    if (error == 0 || error == EOWNERDEAD)
        pthread_mutex_unlock(mutex);
    // Set last, so that the caller finds the result of the lock and not a trace of the calls after
    // it.
    errno = error;
    return error == 0;
}
