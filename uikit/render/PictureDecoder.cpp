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

constexpr std::int64_t kMaxPicturePixels = 50'000'000; // of all frames together
constexpr std::size_t kMaxFrames = 500;
constexpr int kMaxPasses = 100;
constexpr int kThreads = 3;

// What the file of a photograph begins with, and what the picture library calls the format.
constexpr std::pair<std::string_view, const char*> kFormats[] = {
    {"\x89PNG", "png"}, {"\xFF\xD8\xFF", "jpeg"}, {"GIF8", "gif"}, {"BM", "bmp"}, {"RIFF", "webp"}};

// The library's decoder of one format. Left to choose, the library would open a dozen others too, whatever the file's
// name says.
class Decoder {
public:
    // `judge` hears the size of the picture and gives the one in which it is decoded; 0 x 0 refuses it.
    using Judge = std::function<CSize(CSize own)>;

    Decoder(const char* format, Judge judge)
        : judge_(std::move(judge)), loader_(gdk_pixbuf_loader_new_with_type(format, nullptr))
    {
        if (loader_)
            g_signal_connect(loader_.get(), "size-prepared", G_CALLBACK(OnSize), this);
    }
    ~Decoder() { Finish(); }

    // False when it wants no more.
    bool Write(std::string_view bytes)
    {
        return loader_ && !is_refused_ &&
               gdk_pixbuf_loader_write(loader_.get(), reinterpret_cast<const guchar*>(bytes.data()), bytes.size(),
                                       nullptr) &&
               !is_refused_;
    }

    // Whether the picture is whole.
    bool Finish() { return loader_ && gdk_pixbuf_loader_close(loader_.get(), nullptr) && !is_refused_; }

    GdkPixbuf* GetPixbuf() const { return gdk_pixbuf_loader_get_pixbuf(loader_.get()); }
    GdkPixbufAnimation* GetAnimation() const { return gdk_pixbuf_loader_get_animation(loader_.get()); }

private:
    static void OnSize(GdkPixbufLoader* loader, int width, int height, Decoder* self)
    {
        const CSize size = self->judge_({width, height});
        self->is_refused_ = size == CSize();
        gdk_pixbuf_loader_set_size(loader, size.cx, size.cy);
    }

    Judge judge_;
    bool is_refused_ = false;
    std::unique_ptr<GdkPixbufLoader, Deleter<g_object_unref>> loader_;
};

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

// Leaves the stream behind what it has looked at.
const char* FindFormat(std::istream& stream)
{
    std::string start(4, '\0');
    stream.read(start.data(), 4);
    for (const auto& [mark, format] : kFormats)
        if (start.starts_with(mark))
            return format;
    return nullptr;
}

// The size in a PNG or JPEG file, which nearly all posters are; 0 x 0 where the library knows best. That begins to
// decode to find it, and a row of new cards would stop the scrolling.
CSize ReadPosterSize(std::istream& stream, std::string_view format)
{
    const auto number = [&stream](int bytes) {
        unsigned value = 0;
        for (int i = 0; i < bytes; ++i)
            value = value << 8 | (stream.get() & 0xFF);
        return static_cast<int>(value);
    };
    CSize size;
    if (format == "png") {
        stream.seekg(16);
        size.cx = number(4);
        size.cy = number(4);
    }
    stream.seekg(2);
    while (format == "jpeg" && stream) { // segments, until the one that begins the picture
        const int marker = number(2);
        if (marker < 0xFFC0 || (marker >= 0xFFD0 && marker <= 0xFFD9) || marker == 0xFFFF)
            break; // it has no length
        const int length = number(2);
        if (length < 2)
            break;
        const bool begins_frame = marker <= 0xFFCF && marker != 0xFFC4 && marker != 0xFFC8 && marker != 0xFFCC;
        if (begins_frame) {
            number(1);
            size.cy = number(2);
            size.cx = number(2);
            break;
        }
        stream.seekg(length - 2, std::ios::cur);
    }
    return stream ? size : CSize();
}

CSize AskDecoder(std::istream& stream, const char* format)
{
    CSize size;
    Decoder decoder(format, [&size](CSize own) { return size = own, CSize(); });
    stream.clear();
    stream.seekg(0);
    char piece[4096];
    do
        stream.read(piece, sizeof piece);
    while (decoder.Write({piece, static_cast<std::size_t>(stream.gcount())}) && stream);
    return size;
}

struct GifFrames {
    std::vector<int> delays;
    std::int64_t largest = 0; // pixels; a frame may be larger than the picture
};

GifFrames ReadGifFrames(std::string_view bytes)
{
    const auto at = [&](std::size_t i) { return i < bytes.size() ? static_cast<unsigned char>(bytes[i]) : 0; };
    const auto number = [&](std::size_t i) { return at(i) | at(i + 1) << 8; };
    const auto color_table = [&](int flags) { return flags & 0x80 ? std::size_t(3) << ((flags & 7) + 1) : 0; };
    GifFrames frames;
    int delay = 0;
    std::size_t i = 13 + color_table(at(10));
    while (i < bytes.size() && at(i) != 0x3B) {
        const int kind = at(i);
        if (kind == 0x21) { // an extension; 0xF9 tells how long the next frame stays
            if (at(i + 1) == 0xF9)
                delay = number(i + 4);
            i += 2;
        } else if (kind == 0x2C) {
            frames.delays.push_back(std::exchange(delay, 0));
            frames.largest = std::max(frames.largest, std::int64_t(number(i + 5)) * number(i + 7));
            i += 11 + color_table(at(i + 9));
        } else { // the library looks for the next one, too
            ++i;
            continue;
        }
        while (i < bytes.size() && at(i) != 0)
            i += at(i) + 1;
        ++i;
    }
    return frames;
}

int Count(std::string_view bytes, std::string_view mark)
{
    int count = 0;
    for (std::size_t at = bytes.find(mark); at != std::string_view::npos; at = bytes.find(mark, at + mark.size()))
        ++count;
    return count;
}

// A file of a few hundred kilobytes can hold passes or frames for an hour of decoding, or for all memory.
bool IsQuick(std::string_view bytes, const PictureHeader& header)
{
    const std::string_view format = header.format;
    if (format == "jpeg")
        return Count(bytes, "\xFF\xDA") <= kMaxPasses;
    if (format == "webp") // all frames are decoded to show the first
        return std::int64_t(header.width) * header.height * Count(bytes, "ANMF") <= kMaxPicturePixels;
    if (format != "gif")
        return true;
    // All frames are read to show the first, in a time that grows with their square.
    const GifFrames frames = ReadGifFrames(bytes);
    return frames.delays.size() <= kMaxFrames && frames.largest <= kMaxPicturePixels;
}

std::string ReadWhole(const std::string& file)
{
    std::ifstream stream(file, std::ios::binary | std::ios::ate);
    std::string bytes(std::max<std::streamoff>(stream.tellg(), 0), '\0');
    stream.seekg(0);
    stream.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    return bytes;
}

G_GNUC_BEGIN_IGNORE_DEPRECATIONS
// Each frame as it is seen, with what the earlier ones left.
DecodedPicture DecodeAnimation(GdkPixbufAnimation* animation, const std::vector<int>& delays)
{
    DecodedPicture picture;
    GTimeVal time{1, 0};
    const std::unique_ptr<GdkPixbufAnimationIter, Deleter<g_object_unref>> frame(
        gdk_pixbuf_animation_get_iter(animation, &time));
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
    std::ifstream stream(file, std::ios::binary);
    const char* format = FindFormat(stream);
    if (!format) {
        LOG(WARNING) << "ReadPictureHeader: no photograph in " << file;
        return {};
    }
    CSize size = ReadPosterSize(stream, format);
    if (size == CSize())
        size = AskDecoder(stream, format);
    if (size.cx < 1 || size.cy < 1 || std::int64_t(size.cx) * size.cy > kMaxPicturePixels) {
        LOG(WARNING) << "ReadPictureHeader: a picture of " << size.cx << " x " << size.cy << " pixels in " << file;
        return {};
    }
    return {size.cx, size.cy, format, std::string_view(format) == "gif"};
}

bool IsPicture(const std::string& file)
{
    const PictureHeader header = ReadPictureHeader(file);
    return header.width > 0 && IsQuick(ReadWhole(file), header);
}

DecodedPicture DecodePicture(const std::string& file, const PictureHeader& header, CSize size, ImageInfo::Effect effect)
{
    const std::string bytes = ReadWhole(file);
    const CSize judged(header.width, header.height);
    Decoder decoder(header.format, [&](CSize own) {
        if (own != judged)
            return CSize();
        return size == CSize() ? own : size;
    });
    if (!IsQuick(bytes, header) || !decoder.Write(bytes) || !decoder.Finish()) {
        LOG(WARNING) << "DecodePicture: no whole picture in " << file;
        return {};
    }
    if (header.may_move) {
        const GifFrames frames = ReadGifFrames(bytes);
        const auto count = static_cast<std::int64_t>(frames.delays.size());
        const std::int64_t pixels = std::max(std::int64_t(header.width) * header.height, frames.largest);
        if (count > 1 && count * pixels <= kMaxPicturePixels)
            return DecodeAnimation(decoder.GetAnimation(), frames.delays);
    }
    DecodedPicture picture;
    Surface surface = ToSurface(decoder.GetPixbuf(), picture.has_alpha);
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
