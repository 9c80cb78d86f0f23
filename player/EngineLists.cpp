#include <dlfcn.h>

#include <cstring>
#include <string_view>
#include <utility>

// The list of a film in pieces may lack the mark of its end. The engine then takes it for a broadcast: it begins near
// the end, never plays the last piece, and waits for more. It reads lists by this function of its core, and gets the
// mark from ours, because this library comes before the core in the process. Of a film that still grows the rest comes
// when it is opened again.
extern "C" char* vlc_stream_ReadLine(void* stream)
{
    static const auto of_core =
        reinterpret_cast<decltype(&vlc_stream_ReadLine)>(dlsym(RTLD_NEXT, "vlc_stream_ReadLine"));
    constexpr std::string_view kEndMark = "#EXT-X-ENDLIST";
    thread_local bool lacks_end = false;
    char* line = of_core(stream);
    if (!line)
        return std::exchange(lacks_end, false) ? strdup(kEndMark.data()) : nullptr;
    const std::string_view text = line;
    if (text.starts_with("#EXTINF"))
        lacks_end = true;
    else if (text.starts_with(kEndMark))
        lacks_end = false;
    return line;
}
