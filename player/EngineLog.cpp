/*
 * Each line of the engine goes whole to hear_, then without its queries to the file, if that could
 * be opened. Lines that differ only in their digits are one kind, and of each kind 20 are written
 * in a minute. The rest are counted and summed up when a line of another minute arrives. The mutex
 * covers the file and the counts but not hear_, which runs on whatever thread the engine logs
 * from.
 */
#include "player/EngineLog.h"

#include <dlfcn.h>

#include <cstdarg>
#include <utility>

#include "utility/Log.h"
#include "utility/Time.h"

namespace player {

namespace {

constexpr int kLinesInMinute = 20; // of one kind

const char* NameOf(int level)
{
    switch (level) {
    case LIBVLC_ERROR:
        return "error";
    case LIBVLC_WARNING:
        return "warning";
    default:
        return "debug";
    }
}

void SayNothing(const char*, int, const char*, int, const char*, ...) {}

} // namespace

EngineLog::EngineLog(libvlc_instance_t* engine, const std::string& file,
                     std::function<void(const std::string& line)> hear)
    : hear_(std::move(hear)), file_(std::fopen(file.c_str(), "ae"))
{
    // The engine keeps this pointer, so the object must not move or go while lines can still come.
    if (engine)
        libvlc_log_set(engine, OnLine, this);
}

void EngineLog::SilenceSoundLibrary()
{
    void* library = dlopen("libasound.so.2", RTLD_LAZY);
    void* set_handler = library ? dlsym(library, "snd_lib_error_set_handler") : nullptr;
    if (set_handler)
        reinterpret_cast<int (*)(decltype(&SayNothing))>(set_handler)(SayNothing);
}

void EngineLog::OnLine(void* log, int level, const libvlc_log_t* context, const char* format, va_list values)
{
    const char* module = nullptr;
    libvlc_log_get_context(context, &module, nullptr, nullptr);
    // Longer lines are cut to 1999 characters.
    char text[2000];
    std::vsnprintf(text, sizeof(text), format, values);
    const std::string line = std::string(module ? module : "main") + " " + NameOf(level) + ": " + text;
    auto* self = static_cast<EngineLog*>(log);
    if (self->hear_)
        self->hear_(line);
    self->Write(line, utility::time::GetTickCountInMS());
}

void EngineLog::Write(const std::string& text, std::uint64_t now_ms)
{
    if (!file_)
        return;
    const std::string line = utility::log::WithoutQueries(text);
    const std::string kind = utility::log::WithoutDigits(line);
    const std::lock_guard lock(mutex_);
    // The minute changes from 59999 to 60000 ms, and the old counts are told before this line is
    // counted.
    if (std::exchange(minute_, now_ms / 60000) != now_ms / 60000)
        TellLeftOut();
    if (++counts_[kind] > kLinesInMinute)
        return;
    std::fprintf(file_.get(), "%s %s\n", utility::time::GetTimeStringNow().c_str(), line.c_str());
    std::fflush(file_.get());
}

// Needs the mutex held and the file open. Of 23 lines of a kind it reports 3, and the counts begin
// anew.
void EngineLog::TellLeftOut()
{
    for (const auto& [kind, count] : std::exchange(counts_, {})) {
        if (count > kLinesInMinute)
            std::fprintf(file_.get(), "%d more in this minute: %s\n", count - kLinesInMinute, kind.c_str());
    }
}

} // namespace player
