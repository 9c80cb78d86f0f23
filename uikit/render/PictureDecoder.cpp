#include "uikit/render/PictureDecoder.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <utility>

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <glog/logging.h>

#include "uikit/render/Pixels.h"

namespace ui {

namespace {

constexpr std::int64_t kMaxPixels = 50'000'000; // of all frames together
constexpr std::size_t kMaxFrames = 500;
constexpr int kThreads = 3;

using PixbufPtr = std::unique_ptr<GdkPixbuf, Deleter<g_object_unref>>;

// Blends the picture's colours with its alpha; notes whether it is see-through anywhere.
Surface ToSurface(const GdkPixbuf* pixbuf, bool& has_alpha)
{
    Surface surface = CreateSurface(gdk_pixbuf_get_width(pixbuf), gdk_pixbuf_get_height(pixbuf));
    const int channels = gdk_pixbuf_get_n_channels(pixbuf);
    const guint8* const pixels = gdk_pixbuf_read_pixels(pixbuf);
    const std::ptrdiff_t stride = gdk_pixbuf_get_rowstride(pixbuf);
    std::uint32_t all_alphas = 0xFF;
    const auto blend = [](std::uint32_t value, std::uint32_t alpha) { return (value * alpha + 127) / 255; };
    ForEachRow(surface, {{0, 0}, GetSurfaceSize(surface)}, [&](unsigned char* row, int y, int width) {
        auto* to = reinterpret_cast<std::uint32_t*>(row);
        const guint8* from = pixels + y * stride;
        for (int x = 0; x < width; ++x, from += channels) {
            const std::uint32_t alpha = channels == 4 ? from[3] : 255;
            all_alphas &= alpha;
            to[x] = alpha << 24 | blend(from[0], alpha) << 16 | blend(from[1], alpha) << 8 | blend(from[2], alpha);
        }
    });
    has_alpha = has_alpha || all_alphas != 0xFF;
    return surface;
}

// The size in a PNG or JPEG file, which nearly all posters are; 0 for any other. The picture library begins to decode
// to find it, and a row of new cards would stop the scrolling.
PictureHeader ReadPosterHeader(const std::string& file)
{
    std::ifstream stream(file, std::ios::binary);
    const auto number = [&stream](int bytes) {
        unsigned value = 0;
        for (int i = 0; i < bytes; ++i)
            value = value << 8 | (stream.get() & 0xFF);
        return static_cast<int>(value);
    };
    PictureHeader header;
    const int start = number(2);
    if (start == 0x8950) {
        stream.seekg(16);
        header.width = number(4);
        header.height = number(4);
    }
    while (start == 0xFFD8 && stream) { // segments, until the one that begins the picture
        const int marker = number(2);
        const int length = number(2);
        const bool begins_frame =
            marker >= 0xFFC0 && marker <= 0xFFCF && marker != 0xFFC4 && marker != 0xFFC8 && marker != 0xFFCC;
        if (begins_frame) {
            number(1);
            header.height = number(2);
            header.width = number(2);
            break;
        }
        if (marker < 0xFFC0 || length < 2)
            break;
        stream.seekg(length - 2, std::ios::cur);
    }
    return stream ? header : PictureHeader();
}

// The delay of each frame of a GIF file, read from its blocks.
std::vector<int> ReadFrameDelays(const std::string& file)
{
    std::ifstream stream(file, std::ios::binary);
    const std::vector<unsigned char> bytes{std::istreambuf_iterator<char>(stream), {}};
    const auto at = [&](std::size_t i) { return i < bytes.size() ? bytes[i] : 0; };
    const auto color_table = [&](int flags) { return flags & 0x80 ? std::size_t(3) << ((flags & 7) + 1) : 0; };
    std::vector<int> delays;
    int delay = 0;
    std::size_t i = 13 + color_table(at(10));
    while (i < bytes.size() && delays.size() <= kMaxFrames) {
        const int kind = at(i);
        if (kind == 0x21) { // an extension; 0xF9 tells how long the next frame stays
            if (at(i + 1) == 0xF9)
                delay = at(i + 4) | at(i + 5) << 8;
            i += 2;
        } else if (kind == 0x2C) { // a frame
            delays.push_back(std::exchange(delay, 0));
            i += 11 + color_table(at(i + 9));
        } else {
            break;
        }
        while (i < bytes.size() && at(i) != 0)
            i += at(i) + 1;
        ++i;
    }
    return delays;
}

G_GNUC_BEGIN_IGNORE_DEPRECATIONS
// Each frame as it is seen, with what the earlier ones left.
DecodedPicture DecodeAnimation(const std::string& file, const std::vector<int>& delays)
{
    DecodedPicture picture;
    const std::unique_ptr<GdkPixbufAnimation, Deleter<g_object_unref>> animation(
        gdk_pixbuf_animation_new_from_file(file.c_str(), nullptr));
    if (!animation)
        return picture;
    GTimeVal time{1, 0};
    const std::unique_ptr<GdkPixbufAnimationIter, Deleter<g_object_unref>> frame(
        gdk_pixbuf_animation_get_iter(animation.get(), &time));
    for (std::size_t i = 0; i < delays.size(); ++i) {
        if (i > 0) {
            g_time_val_add(&time, std::max(gdk_pixbuf_animation_iter_get_delay_time(frame.get()), 1) * 1000L);
            gdk_pixbuf_animation_iter_advance(frame.get(), &time);
        }
        Surface surface = ToSurface(gdk_pixbuf_animation_iter_get_pixbuf(frame.get()), picture.has_alpha);
        if (!surface)
            return {};
        picture.frames.push_back(std::move(surface));
    }
    picture.delays = delays;
    return picture;
}
G_GNUC_END_IGNORE_DEPRECATIONS

// Sharp at the top, ever softer in the lowest 280 rows.
void BlurByDegrees(const Surface& surface)
{
    constexpr int kRows = 35;
    const CSize size = GetSurfaceSize(surface);
    int bottom = size.cy;
    for (int radius = 8; radius > 0 && bottom > 0; --radius, bottom -= kRows)
        BlurPixels(surface.get(), {0, std::max(bottom - kRows, 0), size.cx, bottom}, radius);
}

} // namespace

PictureHeader ReadPictureHeader(const std::string& file)
{
    PictureHeader header = ReadPosterHeader(file);
    GdkPixbufFormat* format = nullptr;
    if (header.width == 0)
        format = gdk_pixbuf_get_file_info(file.c_str(), &header.width, &header.height);
    if (header.width < 1 || header.height < 1) {
        LOG(WARNING) << "ReadPictureHeader: no picture in " << file;
        return {};
    }
    if (std::int64_t(header.width) * header.height > kMaxPixels) {
        LOG(WARNING) << "ReadPictureHeader: " << header.width << " x " << header.height << " pixels are too many in "
                     << file;
        return {};
    }
    if (format) {
        const std::unique_ptr<char, Deleter<g_free>> name(gdk_pixbuf_format_get_name(format));
        header.may_move = std::string_view(name.get()) == "gif";
    }
    // Not even its first frame: the picture library reads all of them, in a time that grows with their square.
    if (header.may_move && ReadFrameDelays(file).size() > kMaxFrames) {
        LOG(WARNING) << "ReadPictureHeader: too many frames in " << file;
        return {};
    }
    return header;
}

DecodedPicture DecodePicture(const std::string& file, const PictureHeader& header, CSize size, ImageInfo::Effect effect)
{
    if (header.may_move) {
        const std::vector<int> delays = ReadFrameDelays(file);
        if (delays.size() > 1 && std::int64_t(delays.size()) * header.width * header.height <= kMaxPixels)
            return DecodeAnimation(file, delays);
    }
    DecodedPicture picture;
    GError* error = nullptr;
    const PixbufPtr pixbuf(size == CSize()
                               ? gdk_pixbuf_new_from_file(file.c_str(), &error)
                               : gdk_pixbuf_new_from_file_at_scale(file.c_str(), size.cx, size.cy, false, &error));
    const std::unique_ptr<GError, Deleter<g_error_free>> error_owner(error);
    if (!pixbuf) {
        LOG(WARNING) << "DecodePicture: " << file << ": " << (error ? error->message : "not readable");
        return picture;
    }
    Surface surface = ToSurface(pixbuf.get(), picture.has_alpha);
    if (!surface)
        return picture;
    if (effect == ImageInfo::Effect::GradedBlur)
        BlurByDegrees(surface);
    if (effect == ImageInfo::Effect::Colours)
        BlurPixels(surface.get(), {0, 0, size.cx, size.cy}, size.cx / 6);
    picture.frames.push_back(std::move(surface));
    return picture;
}

PictureLoader& PictureLoader::Instance()
{
    static PictureLoader loader;
    return loader;
}

PictureLoader::~PictureLoader()
{
    {
        const std::lock_guard lock(mutex_);
        stop_ = true;
    }
    wake_.notify_all();
    for (std::thread& thread : threads_)
        thread.join();
}

void PictureLoader::Add(Job job)
{
    {
        const std::lock_guard lock(mutex_);
        jobs_.push_back(std::move(job));
    }
    if (threads_.size() < kThreads)
        threads_.emplace_back([this] { Run(); });
    wake_.notify_one();
}

void PictureLoader::Run()
{
    std::unique_lock lock(mutex_);
    for (;;) {
        wake_.wait(lock, [this] { return stop_ || !jobs_.empty(); });
        if (stop_)
            return;
        const Job job = std::move(jobs_.back());
        jobs_.pop_back();
        lock.unlock();
        if (job.wanted())
            job.work();
        lock.lock();
    }
}

} // namespace ui
