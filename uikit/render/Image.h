#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "uikit/render/Surface.h"

namespace ui {

// An image string taken apart: a file name alone, or pairs like  file='a.png' corner='4,4,4,4' fade='128'.
struct ImageDrawParams {
    static constexpr UiRect kNotSet{-1, -1, -1, -1};

    std::wstring image_string;
    std::wstring file;

    // Kept by the control that owns the image: what it last looked up, and where it was found.
    std::wstring resolved_file;
    std::wstring resolved_window_folder;
    std::wstring resolved_full_path;

    UiRect dest = kNotSet;   // from the control's top left; any -1: the whole control
    UiRect source = kNotSet; // in the picture's pixels; any -1: all of it
    UiRect corner;
    UiRect mirror_corner;
    bool has_mirror_corner = false;
    std::uint8_t fade = 255;
    bool xtiled = false;
    bool fullxtiled = true;
    bool ytiled = false;
    bool fullytiled = true;
    int tiled_margin = 0;
    int play_count = -1;
    bool auto_size = true;

    // Everything but what the control has looked up goes back to its first value.
    void Init();
    void SetImageString(const std::wstring& text);
    // Applies the pairs of the text over what is set.
    void Parse(const std::wstring& text);
};

// A decoded picture, shared by everyone who shows the same file at the same size.
//
// Its size is the file's and is known at once. Small pictures and those of the theme are there at once too; the others
// (posters, banners) arrive later, decoded and scaled to the drawn size on another thread.
class ImageInfo {
public:
    // What is done to a photograph after it was scaled.
    enum class Effect {
        None,
        GradedBlur, // sharp at the top, ever softer in the lowest 280 rows: the ground of the banner
        Colours,    // so soft that only these are left
    };

    const std::wstring& GetPath() const { return path_; } // as it was asked for
    int GetWidth() const { return width_; }
    int GetHeight() const { return height_; }
    bool HasAlpha() const { return has_alpha_; }

    bool IsForAnySize() const { return !svg_ && !photograph_; }

    // False until the pixels are there; a picture that is not ready has no frames and draws nothing.
    bool IsReady() const { return ready_; }
    // Runs the callback once, on the UI thread, when a picture that is not ready has become so. Bind it weakly.
    void WhenReady(std::function<void()> callback);

    int GetFrameCount() const { return static_cast<int>(frames_.size()); }
    bool IsAnimated() const { return frames_.size() > 1; }
    Surface GetFrameBitmap(int frame) const; // none when there is no such frame
    int GetFrameDelay(int frame) const;      // milliseconds

private:
    friend class Image;
    friend class ImageCache;
    struct Svg;

    bool Suits(int width, int height) const; // drawn at this size it looks as good as it can

    std::wstring path_;
    int width_ = 0;
    int height_ = 0;
    bool has_alpha_ = false;
    bool ready_ = true;
    std::vector<Surface> frames_;
    std::vector<int> delays_; // hundredths of a second, as the file has them
    std::vector<std::function<void()>> waiting_;

    std::shared_ptr<Svg> svg_; // shared by all sizes of the file
    bool photograph_ = false;  // scaled once, then drawn as it is
    CSize drawn_size_;         // what an SVG picture or photograph was asked for; 0 x 0: its own
    Effect effect_ = Effect::None;
};

// One image of a control: how it is drawn, its picture, and where its animation stands.
class Image {
public:
    ImageDrawParams params;
    std::shared_ptr<ImageInfo> picture;

    void SetImageString(const std::wstring& text);
    void ClearCache();

    bool IncrementCurrentFrame();
    void SetCurrentFrame(int frame) { current_frame_ = frame; }
    int GetCurrentFrameIndex() const { return current_frame_; }
    Surface GetCurrentBitmap() const;
    int GetCurrentInterval() const; // milliseconds
    bool ContinuePlay() const;
    bool IsPlaying() const { return playing_; }
    void SetPlaying(bool playing) { playing_ = playing; }

    // Call it with the size of the whole destination before drawing: an SVG picture is replaced by the one of that
    // size. A photograph that was loaded for a much smaller or larger size is loaded again; until that is ready the old
    // one stays. on_ready as with GetImage.
    void AdjustSvgSize(int width, int height, std::function<void()> on_ready = {});

private:
    std::shared_ptr<ImageInfo> next_; // the same photograph in a new size, on its way
    int current_frame_ = 0;
    int finished_cycles_ = 0;
    bool playing_ = false;
};

namespace UiResources {

// The picture of a file, none when there is no picture in it. Width and height are those of the whole destination
// (0: the file's own). When the picture is not ready yet, on_ready runs later, on the UI thread; bind it weakly.
//
// A name without a file finds the SVG file of the same base name (main/close.png -> main/close.svg), and in a
// right-to-left interface the mirrored artwork beside it is taken (back%M.svg).
std::shared_ptr<ImageInfo> GetImage(const std::wstring& full_path, int width = 0, int height = 0,
                                    std::function<void()> on_ready = {},
                                    ImageInfo::Effect effect = ImageInfo::Effect::None);
// Never decodes.
std::shared_ptr<ImageInfo> GetCachedImage(const std::wstring& full_path);
// The file that GetImage would read for this full path; empty when there is none.
std::wstring FindImageFile(const std::wstring& full_path);

} // namespace UiResources
} // namespace ui
