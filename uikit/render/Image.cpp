/*
 * Reads image strings into drawing parameters and keeps track, for one image, of its picture and
 * the place in its animation. Image::SetImageString drops the picture and the animation state
 * before the new text is parsed. AdjustSvgSize exchanges the picture when ImageInfo::Suits rejects
 * the size to be drawn, and holds a replacement that is not ready in next_ meanwhile. The getters
 * for frame and interval answer with none or zero while there is no picture.
 */
#include "uikit/render/Image.h"

#include <algorithm>
#include <utility>

#include "uikit/core/DpiScaler.h"
#include "uikit/render/AttributePairs.h"

namespace ui {

void ImageDrawParams::Init()
{
    ImageDrawParams fresh;
    fresh.resolved_file = std::move(resolved_file);
    fresh.resolved_window_folder = std::move(resolved_window_folder);
    fresh.resolved_full_path = std::move(resolved_full_path);
    *this = std::move(fresh);
}

void ImageDrawParams::SetImageString(const std::wstring& text)
{
    Init();
    image_string = text;
    // A bare name like a.png has no "=", so Parse stops before the first pair and the whole text
    // stays the file name; a file or res pair replaces it.
    file = text;
    Parse(text);
}

void ImageDrawParams::Parse(const std::wstring& text)
{
    const struct {
        std::wstring_view key;
        UiRect* rect;
    } rects[] = {{L"source2", &source}, {L"corner", &corner}, {L"mirrorcorner", &mirror_corner}};
    const struct {
        std::wstring_view key;
        bool* flag;
    } flags[] = {{L"xtiled", &xtiled},
                 {L"fullxtiled", &fullxtiled},
                 {L"ytiled", &ytiled},
                 {L"fullytiled", &fullytiled},
                 {L"autosize", &auto_size}};
    const struct {
        std::wstring_view key;
        int* number;
    } numbers[] = {{L"tiledmargin", &tiled_margin}, {L"playcount", &play_count}};

    const auto read_rect = [](std::wstring_view value, UiRect& rect) {
        ReadNumbers(value, {&rect.left, &rect.top, &rect.right, &rect.bottom});
    };
    // Counts for dest pairs that come later in the text: destscale='false' has to stand before
    // dest to keep it unscaled.
    bool scale_dest = true;
    ForEachPair(text, true, [&](std::wstring_view key, std::wstring_view value) {
        for (const auto& known : rects) {
            if (key == known.key)
                read_rect(value, *known.rect);
        }
        for (const auto& known : flags) {
            if (key == known.key)
                *known.flag = value == L"true";
        }
        for (const auto& known : numbers) {
            if (key == known.key)
                ReadNumbers(value, {known.number});
        }
        if (key == L"file" || key == L"res") {
            file = value;
        } else if (key == L"destscale") {
            scale_dest = value == L"true";
        } else if (key == L"dest") {
            read_rect(value, dest);
            if (scale_dest)
                DpiScaler::Instance()->ScaleRect(dest);
        } else if (key == L"source") {
            read_rect(value, source);
            if (DpiScaler::Instance()->GetScale() > 100)
                DpiScaler::Instance()->ScaleRect(source);
        } else if (key == L"mirrorcorner") {
            // The loop over the rectangles has read the numbers; this records that they were
            // given.
            has_mirror_corner = true;
        } else if (key == L"fade") {
            int number = fade;
            ReadNumbers(value, {&number});
            fade = static_cast<std::uint8_t>(number);
        }
    });
}

void Image::SetImageString(const std::wstring& text)
{
    ClearCache();
    params.SetImageString(text);
}

void Image::ClearCache()
{
    picture = nullptr;
    next_ = nullptr;
    current_frame_ = 0;
    finished_cycles_ = 0;
    playing_ = false;
}

bool Image::IncrementCurrentFrame()
{
    if (!picture)
        return false;
    if (++current_frame_ >= picture->GetFrameCount()) {
        current_frame_ = 0;
        ++finished_cycles_;
    }
    return true;
}

Surface Image::GetCurrentBitmap() const
{
    return picture ? picture->GetFrameBitmap(current_frame_) : nullptr;
}

int Image::GetCurrentInterval() const
{
    return picture ? picture->GetFrameDelay(current_frame_) : 0;
}

bool Image::ContinuePlay() const
{
    if (params.play_count < 0)
        return true;
    // Zero leaves it to the playing flag; 3 goes on while 0, 1 or 2 rounds are finished.
    return params.play_count == 0 ? playing_ : finished_cycles_ < params.play_count;
}

void Image::AdjustSvgSize(int width, int height, std::function<void()> on_ready)
{
    // A replacement that became ready since the last call takes over first, so the size is
    // compared with the newest picture.
    if (next_ && next_->IsReady())
        picture = std::exchange(next_, nullptr);
    if (!picture || width < 1 || height < 1)
        return;
    // Measured against the one on its way, if there is one, so repeated drawing at one size does
    // not ask again.
    const ImageInfo& latest = next_ ? *next_ : *picture;
    if (latest.Suits(width, height))
        return;
    next_ = UiResources::GetImage(picture->path_, width, height, std::move(on_ready), picture->effect_);
    // A picture without pixels has nothing to show meanwhile, so even a replacement that is not
    // ready takes its place.
    if (next_ && (next_->IsReady() || !picture->IsReady()))
        picture = std::exchange(next_, nullptr);
}

bool ImageInfo::Suits(int width, int height) const
{
    if (!photograph_)
        return !svg_ || drawn_size_ == CSize(width, height);
    const CSize have = drawn_size_ == CSize() ? CSize(width_, height_) : drawn_size_;
    // Accepts pixels from the asked size up to twice that: 300 pixels suit 150 to 300, while 301
    // would need enlarging and 149 is less than half.
    const auto near = [](int asked, int pixels) { return asked <= pixels && asked * 2 >= pixels; };
    return near(width, have.cx) && near(height, have.cy);
}

void ImageInfo::WhenReady(std::function<void()> callback)
{
    if (!ready_ && callback)
        waiting_.push_back(std::move(callback));
}

Surface ImageInfo::GetFrameBitmap(int frame) const
{
    return frame >= 0 && frame < GetFrameCount() ? frames_[frame] : nullptr;
}

int ImageInfo::GetFrameDelay(int frame) const
{
    if (frame < 0 || frame >= static_cast<int>(delays_.size()))
        return 0;
    const int delay = delays_[frame] * 10;
    // 2 hundredths make 20 ms and become 100, 4 make 40 and become 50, 8 make 80 and stay.
    return delay < 30 ? 100 : std::max(delay, 50);
}

} // namespace ui
