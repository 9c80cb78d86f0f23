#pragma once

#include <vlc/vlc.h>

#include <cstdint>
#include <cstdio>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace player {

// What a running engine says. It can say the same a hundred times a second: for each piece of sound, on a machine
// without a sound card. Of lines that differ at most in their numbers the file takes some in a minute, and then how
// many more there were.
class EngineLog {
public:
    // Behind what is in the file already; without a name there is none. Must outlive the engine. Some news are told
    // nowhere but here: hear gets each line at once, on the engine's thread that says it.
    EngineLog(libvlc_instance_t* engine, const std::string& file,
              std::function<void(const std::string& line)> hear = {});

    void Write(const std::string& text, std::uint64_t now_ms);

    // Without a sound card that would say so on standard error, for each piece of sound. The engine's log has it too.
    static void SilenceSoundLibrary();

private:
    static void OnLine(void* log, int level, const libvlc_log_t* context, const char* format, va_list values);
    void TellLeftOut();

    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    const std::function<void(const std::string& line)> hear_;
    std::mutex mutex_;
    std::unique_ptr<std::FILE, Close> file_;
    std::map<std::string, int> counts_; // of each kind, in this minute
    std::uint64_t minute_ = 0;
};

} // namespace player
