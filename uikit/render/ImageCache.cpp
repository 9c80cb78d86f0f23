/*
 * Finds, loads and shares pictures by path, size and effect. GetImage first looks for a living one
 * in a map of weak pointers. Failing that, the theme's drawings and small plain bitmaps are made
 * at once, while other bitmaps are returned empty and decoded on PictureLoader's threads. The
 * result is posted to the UI thread, where Deliver fills the picture, holds it for a while and
 * tells those who wait; a file that does not decode goes to the repair function first. The map and
 * the list of recent pictures have no lock, so only the decoding may leave the UI thread.
 */
#include <algorithm>
#include <compare>
#include <cstdio>
#include <deque>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <utility>

#include <glog/logging.h>
#include <librsvg/rsvg.h>

#include "platform/nbase/Thread.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/Image.h"
#include "uikit/render/PictureDecoder.h"
#include "uikit/render/Pixels.h"

namespace ui {

namespace {

constexpr int kUiThread = 0;
constexpr std::size_t kMaxSvgBytes = 4 * 1024 * 1024;
constexpr int kMaxSvgSide = 4096;
// Pictures with more pixels are decoded on another thread: those of the theme only when they are very large, since a
// window without its pictures looks broken, the others from the size of a small icon on.
constexpr int kMaxThemePixels = 512 * 512;
constexpr int kMaxOtherPixels = 64 * 64;
constexpr std::int64_t kRecentPixels = 8 * 1024 * 1024; // 32 MB

bool EndsWith(const std::wstring& path, std::wstring_view extension)
{
    return path.size() > extension.size() && TextUtil::MakeLowerString(path).ends_with(extension);
}

// Where the extension begins; the end of a name without one.
std::size_t FindExtension(const std::wstring& path)
{
    const std::size_t dot = path.rfind(L'.');
    const std::size_t slash = path.rfind(L'/');
    // A dot in a folder's name does not count: in "a.b/c" the dot is at 1 and the slash at 3, so
    // the result is 5, the length.
    return dot == std::wstring::npos || (slash != std::wstring::npos && dot < slash) ? path.size() : dot;
}

bool IsOfTheme(const std::wstring& path)
{
    return path.starts_with(UiResources::GetResourcePath());
}

// Tells a file from the one that has replaced it. The theme's never change.
std::int64_t GetFileStamp(const std::wstring& path)
{
    if (IsOfTheme(path))
        return 0;
    std::error_code error;
    const auto time = std::filesystem::last_write_time(TextUtil::UnicodeToMBCS(path), error);
    return error ? 0 : time.time_since_epoch().count();
}

// A drawing says "currentColor" for the theme's accent.
void PaintInAccent(RsvgHandle* svg)
{
    // The text takes 18 characters and the closing zero. Without the mask, an alpha byte would
    // make the colour eight digits long.
    char style[32];
    const int length = std::snprintf(style, sizeof style, "svg{color:#%06X}",
                                     UiResources::GetTextColor(L"app_default_hot_color") & 0xFFFFFF);
    rsvg_handle_set_stylesheet(svg, reinterpret_cast<const guint8*>(style), static_cast<gsize>(length), nullptr);
}

PictureRepair picture_repair;

// Without a repair function `done` hears false before this returns, so nobody is left waiting.
void Repair(
    const std::wstring& file, const std::function<void(bool)>& done = [](bool) {})
{
    if (picture_repair)
        picture_repair(file, done);
    else
        done(false);
}

} // namespace

void SetPictureRepair(PictureRepair repair)
{
    picture_repair = std::move(repair);
}

// A parsed SVG file; drawn in any size.
struct ImageInfo::Svg {
    std::unique_ptr<RsvgHandle, Deleter<g_object_unref>> handle;
    CSize size; // its own

    static std::shared_ptr<Svg> Load(const std::string& file)
    {
        std::ifstream stream(file, std::ios::binary);
        const std::string bytes{std::istreambuf_iterator<char>(stream), {}};
        // A file that can't be opened reads as empty and ends here too.
        if (bytes.empty() || bytes.size() > kMaxSvgBytes)
            return nullptr;
        auto svg = std::make_shared<Svg>();
        GError* error = nullptr;
        svg->handle.reset(
            rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(bytes.data()), bytes.size(), &error));
        const std::unique_ptr<GError, Deleter<g_error_free>> error_owner(error);
        if (!svg->handle)
            return nullptr;
        if (bytes.find("currentColor") != std::string::npos)
            PaintInAccent(svg->handle.get());
        double width = 0;
        double height = 0;
        // A size in per cent can't be told in pixels. The viewBox then stands in; without one the
        // zeros of `box` remain.
        if (!rsvg_handle_get_intrinsic_size_in_pixels(svg->handle.get(), &width, &height)) {
            gboolean has_box = false;
            RsvgRectangle box{};
            rsvg_handle_get_intrinsic_dimensions(svg->handle.get(), nullptr, nullptr, nullptr, nullptr, &has_box, &box);
            width = box.width;
            height = box.height;
        }
        // 0 marks a side as unknown: 24.7 becomes 24, but 5000 is over the limit and becomes 0.
        const auto side = [](double value) { return value > 0 && value <= kMaxSvgSide ? static_cast<int>(value) : 0; };
        svg->size = {side(width), side(height)};
        return svg;
    }

    Surface Draw(CSize wanted) const
    {
        Surface surface = CreateSurface(wanted.cx, wanted.cy);
        if (!surface)
            return nullptr;
        const CairoPtr cairo(cairo_create(surface.get()));
        const RsvgRectangle all{0, 0, double(wanted.cx), double(wanted.cy)};
        return rsvg_handle_render_document(handle.get(), cairo.get(), &all, nullptr) ? surface : nullptr;
    }
};

// All pictures in use, by what they were asked for. Of these it holds only the photographs that came last, so that a
// page which was left or scrolled away comes back with its pictures.
class ImageCache {
public:
    // Compared field by field in this order. FindAnySize relies on it: the entries of one path and
    // stamp lie side by side.
    struct Key {
        std::wstring path;
        std::int64_t stamp = 0;
        int width = 0;
        int height = 0;
        ImageInfo::Effect effect = ImageInfo::Effect::None;

        auto operator<=>(const Key&) const = default;
    };
    using Picture = std::shared_ptr<ImageInfo>;

    // The cache is never deleted, because the deleter made in Add reaches into its map whenever a
    // picture dies.
    static ImageCache& Instance()
    {
        static auto* const cache = new ImageCache; // outlives every picture
        return *cache;
    }

    Picture Find(const Key& key) const
    {
        const auto found = pictures_.find(key);
        return found == pictures_.end() ? nullptr : found->second.lock();
    }

    Picture FindAnySize(const std::wstring& path) const
    {
        const Key first{path, GetFileStamp(path)};
        for (auto at = pictures_.lower_bound(first);
             at != pictures_.end() && at->first.path == path && at->first.stamp == first.stamp; ++at) {
            if (Picture picture = at->second.lock())
                return picture;
        }
        return nullptr;
    }

    Picture Load(Key key)
    {
        // The key keeps the path that was asked for, even when the file found is mirrored or has
        // another extension.
        const std::wstring file = UiResources::FindImageFile(key.path);
        if (file.empty())
            return nullptr;
        // A drawing from outside could end the client, or keep it busy for ever.
        const bool is_drawing = EndsWith(file, L".svg") && IsOfTheme(file);
        // Drawings from elsewhere go to LoadBitmap, which judges by the first bytes and returns
        // null for an unknown format.
        return is_drawing ? LoadSvg(std::move(key), file) : LoadBitmap(std::move(key), file);
    }

private:
    Picture Add(Key key, std::unique_ptr<ImageInfo> made)
    {
        made->path_ = key.path;
        // The deleter needs its own copy of the key, as the other is moved into the map below.
        // When it runs, this picture's weak pointer has expired, so Find returns null unless a
        // newer picture sits under the same key. Erasing that one would hide it from later
        // requests.
        Picture picture(made.release(), [this, key](ImageInfo* info) {
            if (!Find(key)) // else a later try has taken its place
                pictures_.erase(key);
            delete info;
        });
        pictures_[std::move(key)] = picture;
        return picture;
    }

    Picture LoadSvg(Key key, const std::wstring& file)
    {
        const Picture other_size = FindAnySize(key.path);
        const std::string name = TextUtil::UnicodeToMBCS(file);
        auto info = std::make_unique<ImageInfo>();
        // All sizes share one parsed drawing; the file is read again only when no other size is
        // alive.
        info->svg_ = other_size ? other_size->svg_ : ImageInfo::Svg::Load(name);
        if (!info->svg_) {
            LOG(WARNING) << "ImageCache::LoadSvg: no picture in " << name;
            return nullptr;
        }
        info->drawn_size_ = {key.width, key.height};
        // Each side falls back by itself: a drawing of 24 x 24 asked for as 48 x 0 becomes 48 x
        // 24.
        info->width_ = std::min(key.width > 0 ? key.width : info->svg_->size.cx, kMaxSvgSide);
        info->height_ = std::min(key.height > 0 ? key.height : info->svg_->size.cy, kMaxSvgSide);
        info->has_alpha_ = true;
        // If drawing fails, the picture has no frames but is stored and returned all the same.
        if (Surface surface = info->svg_->Draw({info->width_, info->height_}))
            info->frames_.push_back(std::move(surface));
        return Add(std::move(key), std::move(info));
    }

    Picture LoadBitmap(Key key, const std::wstring& file)
    {
        const std::string name = TextUtil::UnicodeToMBCS(file);
        const PictureHeader header = ReadPictureHeader(name);
        if (header.width == 0)
            return nullptr;
        auto info = std::make_unique<ImageInfo>();
        info->width_ = header.width;
        info->height_ = header.height;

        // Widened before the product. 500 x 500 makes 250000 pixels, within the theme's 262144, so
        // such a picture of the theme is decoded right here; one from elsewhere waits, and so does
        // even a tiny GIF from there.
        const std::int64_t pixels = std::int64_t(header.width) * header.height;
        const bool is_quick =
            IsOfTheme(file) ? pixels <= kMaxThemePixels : pixels <= kMaxOtherPixels && !header.may_move;
        // Only without an effect, because the key used for storing below names neither size nor
        // effect.
        if (key.effect == ImageInfo::Effect::None && is_quick) {
            DecodedPicture decoded = DecodePicture(name, header, {}, key.effect);
            if (decoded.frames.empty())
                return Repair(file), nullptr;
            Fill(*info, std::move(decoded));
            return Add({key.path, key.stamp}, std::move(info)); // one for all sizes
        }

        info->ready_ = false;
        info->photograph_ = !header.may_move;
        info->effect_ = key.effect;
        // Only a still picture with both sides given is scaled. Asked for as 300 x 0, it keeps a
        // drawn size of 0 x 0 and is decoded in the file's own size.
        if (info->photograph_ && key.width > 0 && key.height > 0)
            info->drawn_size_ = {std::min(key.width, kMaxSvgSide), std::min(key.height, kMaxSvgSide)};
        const Picture picture = Add(std::move(key), std::move(info));
        Decode(picture, file, header);
        return picture;
    }

    static void Decode(const Picture& picture, const std::wstring& file, const PictureHeader& header)
    {
        // The job holds no share of the picture. If all owners let go while it waits, it is
        // skipped, and the last share can't be dropped on a decoding thread. Size and effect are
        // copied beforehand, so the worker need not touch the picture.
        const std::weak_ptr<ImageInfo> weak = picture;
        const auto work = [weak, file, header, size = picture->drawn_size_, effect = picture->effect_] {
            auto decoded =
                std::make_shared<DecodedPicture>(DecodePicture(TextUtil::UnicodeToMBCS(file), header, size, effect));
            nbase::PostTaskToThread(kUiThread, [weak, file, decoded] {
                // The repair is asked for even if the picture is gone by now.
                if (decoded->frames.empty())
                    Repair(file, [weak, file](bool replaced) { OnRepaired(weak.lock(), file, replaced); });
                else if (const Picture picture = weak.lock())
                    Instance().Deliver(picture, std::move(*decoded));
            });
        };
        PictureLoader::Instance().Add({[weak] { return !weak.expired(); }, work});
    }

    static void OnRepaired(const Picture& picture, const std::wstring& file, bool replaced)
    {
        if (!picture)
            return;
        // Without a new file the empty header leads to an empty delivery, so that those who wait
        // are still told.
        const PictureHeader header = replaced ? ReadPictureHeader(TextUtil::UnicodeToMBCS(file)) : PictureHeader();
        if (header.width == 0)
            return Instance().Deliver(picture, {});
        picture->width_ = header.width;
        picture->height_ = header.height;
        // The drawn size and effect of the first try still hold. If the new file does not decode
        // either, Repair is asked again; a good picture, an unreadable header or the answer false
        // ends this.
        Decode(picture, file, header);
    }

    static void Fill(ImageInfo& info, DecodedPicture decoded)
    {
        info.frames_ = std::move(decoded.frames);
        info.delays_ = std::move(decoded.delays);
        info.has_alpha_ = decoded.has_alpha;
        info.ready_ = true;
    }

    void Deliver(const Picture& picture, DecodedPicture decoded)
    {
        if (picture->photograph_ && picture->drawn_size_ != CSize() && !decoded.frames.empty())
            SetNominalSize(decoded.frames.front(), {picture->width_, picture->height_});
        Fill(*picture, std::move(decoded));
        if (picture->frames_.empty()) // who asks next gets a new try
            std::erase_if(pictures_, [&](const auto& entry) { return entry.second.lock() == picture; });
        else
            KeepForAWhile(picture);
        // The list is emptied before the first call, so a function that asks for pictures again
        // can't change it under the loop.
        for (const std::function<void()>& tell : std::exchange(picture->waiting_, {}))
            tell();
    }

    // Ordered by arrival, not by use. Of pictures with 1024 x 1024 pixels, eight fill the limit
    // exactly and the ninth pushes out the first. One that exceeds the limit alone empties the
    // list, itself included. What drops out lives on while others hold it.
    void KeepForAWhile(const Picture& picture)
    {
        const auto pixels = [](const Picture& kept) {
            const CSize size = GetSurfaceSize(kept->GetFrameBitmap(0));
            return std::int64_t(size.cx) * size.cy * kept->GetFrameCount();
        };
        recent_.push_back(picture);
        recent_pixels_ += pixels(picture);
        while (recent_pixels_ > kRecentPixels) {
            recent_pixels_ -= pixels(recent_.front());
            recent_.pop_front();
        }
    }

    std::map<Key, std::weak_ptr<ImageInfo>> pictures_;
    std::deque<Picture> recent_;
    std::int64_t recent_pixels_ = 0;
};

std::shared_ptr<ImageInfo> UiResources::GetImage(const std::wstring& full_path, int width, int height,
                                                 std::function<void()> on_ready, ImageInfo::Effect effect)
{
    ImageCache& cache = ImageCache::Instance();
    const std::wstring path = TextUtil::NormalizeFilePath(full_path);
    const ImageCache::Key key{path, GetFileStamp(path), std::max(width, 0), std::max(height, 0), effect};
    // The key without a size comes first, because LoadBitmap stores small pictures under it
    // whatever size was asked for.
    std::shared_ptr<ImageInfo> picture = cache.Find({path, key.stamp});
    if (!picture || !picture->IsForAnySize())
        picture = cache.Find(key);
    if (!picture)
        picture = cache.Load(key);
    // When there is no picture, `on_ready` is dropped without a call.
    if (picture)
        picture->WhenReady(std::move(on_ready));
    return picture;
}

// Loads nothing. The picture may have any size or effect and may still be waiting for its frames.
std::shared_ptr<ImageInfo> UiResources::GetCachedImage(const std::wstring& full_path)
{
    return ImageCache::Instance().FindAnySize(TextUtil::NormalizeFilePath(full_path));
}

std::wstring UiResources::FindImageFile(const std::wstring& full_path)
{
    const std::wstring path = TextUtil::NormalizeFilePath(full_path);
    const std::size_t dot = FindExtension(path);
    const std::wstring base = path.substr(0, dot);
    // In a right-to-left layout "next.png" is looked for as next%M.png, next%M.svg, next.png and
    // next.svg, in this order; otherwise only the last two are tried. A name without an extension
    // is first tried bare.
    for (const wchar_t* mirrored : {L"%M", L""}) {
        if (*mirrored && !IsRightToLeft())
            continue;
        for (const std::wstring& extension : {path.substr(dot), std::wstring(L".svg")}) {
            std::wstring file = base + mirrored + extension;
            if (FindFile(file))
                return file;
        }
    }
    return {};
}

} // namespace ui
