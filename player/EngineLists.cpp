#include <dlfcn.h>

#include <charconv>
#include <cstring>
#include <string_view>
#include <utility>

extern "C" void vlc_Log(void* object, int level, const char* module, const char* file, unsigned line,
                        const char* function, const char* format, ...);

// The engine reads the list of a film in pieces by this function of its core. It gets ours, because this library comes
// before the core in the process.
//
// The list may lack the mark of its end. The engine then takes it for a broadcast: it begins near the end, never plays
// the last piece, and waits for more. It gets the mark from here. Of a film that still grows the rest comes when it is
// opened again.
//
// Where other films are cut in, its times begin anew. The engine's log tells its player where each piece lies.
extern "C" char* vlc_stream_ReadLine(void* stream)
{
    static const auto of_core =
        reinterpret_cast<decltype(&vlc_stream_ReadLine)>(dlsym(RTLD_NEXT, "vlc_stream_ReadLine"));
    constexpr std::string_view kEndMark = "#EXT-X-ENDLIST";
    constexpr std::string_view kPiece = "#EXTINF:";
    constexpr int kDebug = 3;
    thread_local bool lacks_end = false;
    thread_local bool is_cut = false;
    thread_local double seconds = 0;
    char* line = of_core(stream);
    if (!line)
        return std::exchange(lacks_end, false) ? strdup(kEndMark.data()) : nullptr;
    const std::string_view text = line;
    if (text.starts_with("#EXTM3U")) {
        is_cut = false;
        seconds = 0;
    } else if (text == "#EXT-X-DISCONTINUITY") {
        is_cut = seconds > 0;
    } else if (text.starts_with(kPiece)) {
        lacks_end = true;
        vlc_Log(stream, kDebug, "vemo", __FILE__, __LINE__, __func__, "%s at %d",
                std::exchange(is_cut, false) ? "cut" : "piece", static_cast<int>(seconds * 1000));
        double length = 0;
        std::from_chars(line + kPiece.size(), line + text.size(), length);
        constexpr double kLongest = 1e6;
        if (length > 0 && seconds + length < kLongest)
            seconds += length;
    } else if (text.starts_with(kEndMark)) {
        lacks_end = false;
    }
    return line;
}
