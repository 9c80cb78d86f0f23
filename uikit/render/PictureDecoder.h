#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "uikit/render/Image.h"

namespace ui {

// What the first bytes of a picture file say.
struct PictureHeader {
    int width = 0; // 0: no photograph, or one too large to be shown
    int height = 0;
    const char* format = nullptr;
    bool may_move = false;
};

struct DecodedPicture {
    std::vector<Surface> frames; // empty when the file is broken
    std::vector<int> delays;     // hundredths of a second
    bool has_alpha = false;
};

// Only photographs are pictures here; drawings are the theme's (ImageCache.cpp). Any thread.
PictureHeader ReadPictureHeader(const std::string& file);
// Whether the whole of a file is one that DecodePicture takes on: it would not keep a thread busy for long.
bool IsPicture(const std::string& file);
// Size 0 x 0: the file's own. Only a picture that does not move is scaled.
DecodedPicture DecodePicture(const std::string& file, const PictureHeader& header, CSize size,
                             ImageInfo::Effect effect);

// Who owns the files of pictures hears of one that does not decode, on the UI thread. It calls `done` sooner or later:
// with true when it has put a new file there, which is then tried.
using PictureRepair = std::function<void(const std::wstring& file, std::function<void(bool replaced)> done)>;
void SetPictureRepair(PictureRepair repair);

// Decodes on threads of its own. What was asked for last comes first: that is what the viewer looks at.
class PictureLoader {
public:
    struct Job {
        std::function<bool()> wanted; // asked again before the work begins; any thread
        std::function<void()> work;
    };

    static PictureLoader& Instance();
    ~PictureLoader();

    void Add(Job job);

private:
    void Run();

    std::mutex mutex_;
    std::condition_variable wake_;
    std::vector<Job> jobs_;
    bool stop_ = false;
    std::vector<std::thread> threads_;
};

} // namespace ui
