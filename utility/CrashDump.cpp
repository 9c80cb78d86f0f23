#include "utility/CrashDump.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <string_view>

#include "platform/nbase/SignalStack.h"
#include "utility/Client.h"
#include "utility/CoreFile.h"
#include "utility/FileSystem.h"
#include "utility/Folders.h"
#include "utility/String.h"
#include "utility/System.h"

namespace utility::system {

namespace {

constexpr int kCrashSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
constexpr std::size_t kDumpsKept = 5;

// What a crash handler needs, looked up before.
struct Details {
    char name_begin[1024]; // FOLDER/ID.VERSION
    char reporter[1024];
    long utc_offset;
};
Details details[2];
std::atomic<int> current_details = 0;
struct sigaction former_actions[NSIG];

// A text in a buffer of its own; what does not fit is left out.
class FixedText {
public:
    FixedText& operator<<(std::string_view text)
    {
        std::size_t count = std::min(text.size(), sizeof text_ - 1 - size_);
        std::memcpy(text_ + size_, text.data(), count);
        text_[size_ += count] = 0;
        return *this;
    }
    FixedText& operator<<(long number)
    {
        if (number >= 10)
            *this << number / 10;
        char digit = static_cast<char>('0' + number % 10);
        return *this << std::string_view(&digit, 1);
    }
    const char* Get() const { return text_; }

private:
    char text_[2048] = {};
    std::size_t size_ = 0;
};

FixedText dump_left; // VARIABLE=FILE, a part of our environment, which the report program gets

// localtime can't be asked in a signal handler.
FixedText DumpName(std::string_view tag)
{
    const Details& now = details[current_details];
    const long seconds = ::time(nullptr) + now.utc_offset;
    const long clock = seconds % 86400;
    // Days to a date of the Gregorian calendar, in years that begin in March.
    const long days = seconds / 86400 + 719468;
    const long era = days / 146097;
    const long day_of_era = days % 146097;
    const long year_of_era = (day_of_era - day_of_era / 1460 + day_of_era / 36524 - day_of_era / 146096) / 365;
    const long day_of_year = day_of_era - (365 * year_of_era + year_of_era / 4 - year_of_era / 100);
    const long month_from_march = (5 * day_of_year + 2) / 153;
    const long day = day_of_year - (153 * month_from_march + 2) / 5 + 1;
    const long month = month_from_march < 10 ? month_from_march + 3 : month_from_march - 9;
    const long year = year_of_era + era * 400 + (month <= 2 ? 1 : 0);

    FixedText name;
    name << now.name_begin;
    for (long part : {year, month, day, clock / 3600, clock % 3600 / 60, clock % 60, static_cast<long>(getpid()),
                      syscall(SYS_gettid)})
        name << "." << part;
    if (!tag.empty())
        name << "." << tag;
    return name << ".DMP";
}

void DeleteOldDumps()
{
    KeepNewest(fs::FileSystem::get_dump_dir(), kDumpsKept,
               [](const std::string& name) { return name.ends_with(".DMP"); });
}

void StartReporter()
{
    const char* reporter = details[current_details].reporter;
    if (_Fork() != 0)
        return;
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    setsid();
    close_range(3, ~0U, 0);
    char* arguments[] = {const_cast<char*>(reporter), nullptr};
    execve(reporter, arguments, environ);
    _exit(127);
}

void HandleCrash(int signal, siginfo_t* information, void* context)
{
    static std::atomic_flag crashed;
    while (crashed.test_and_set())
        pause(); // another thread is writing; it ends the process
    WriteDumpFile(signal, information, context);
    // The process ends as it would have without us: a fault happens again, a sent signal is sent again.
    sigaction(signal, &former_actions[signal], nullptr);
    if (information->si_code <= 0)
        raise(signal);
}

} // namespace

void PrepareDumpName()
{
    const client::ClientVersion version = client::GetClientVersion();
    std::string name = string::ws2s(fs::FileSystem::get_dump_dir()) + client::ReadClientID();
    for (int part : {version.major, version.minor, version.build, version.revision})
        name += "." + std::to_string(part);
    std::time_t now = ::time(nullptr);
    std::tm local = {};
    localtime_r(&now, &local);

    const int next = 1 - current_details;
    auto copy = [](auto& target, const std::string& text) { target[text.copy(target, sizeof target - 1)] = 0; };
    copy(details[next].name_begin, name);
    copy(details[next].reporter, string::ws2s(fs::FileSystem::GetCurrentProcessDirectory()) + "Tindrel");
    details[next].utc_offset = local.tm_gmtoff;
    current_details = next;
}

void InstallCrashHandler()
{
    std::error_code ignored;
    std::filesystem::create_directories(string::ws2s(fs::FileSystem::get_dump_dir()), ignored);
    DeleteOldDumps();
    PrepareDumpName();
    dump_left = FixedText() << kDumpVariable << "=";
    putenv(const_cast<char*>(dump_left.Get()));

    // Some launchers leave it ignored: nobody would hear how a child has ended, the one that writes a dump neither.
    std::signal(SIGCHLD, SIG_DFL);

    static const nbase::SignalStack of_this_thread; // the others have one from their start
    for (int signal : kCrashSignals) {
        struct sigaction action = {};
        action.sa_sigaction = HandleCrash;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK;
        struct sigaction former = {};
        if (sigaction(signal, &action, &former) == 0 && former.sa_sigaction != HandleCrash)
            former_actions[signal] = former;
    }
}

int WriteDumpFile(int, siginfo_t* information, void* context)
{
    const FixedText name = DumpName("");
    if (WriteCoreFile(name.Get(), information, *static_cast<const ucontext_t*>(context)))
        dump_left << name.Get();
    StartReporter();
    return 1;
}

void WriteTestDumpFile(const std::wstring& tag)
{
    std::error_code ignored;
    std::filesystem::create_directories(string::ws2s(fs::FileSystem::get_dump_dir()), ignored);
    PrepareDumpName();
    ucontext_t context = {};
    getcontext(&context);
    WriteCoreFile(DumpName(string::ws2s(tag)).Get(), nullptr, context);
    DeleteOldDumps();
}

} // namespace utility::system
