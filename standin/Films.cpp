/*
 * Makes films on demand: cairo draws the frames, ffmpeg packs them as H.264, and looping AAC music
 * joins them in Matroska clusters. A film is cut into pieces of equal time, each filled up to a
 * fixed number of bytes, so that its size and the piece behind any offset are known before
 * anything is drawn. A read goes from Reader to Piece, which keeps finished pieces in cache_, and
 * from there to MakePiece and Shoot. mutex_ guards the list of pieces in the making and the
 * sceneries. SetFrameTime changes the cache folder and belongs before the first film is opened.
 */
#include "standin/Films.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>

#include <unistd.h>

#include <cairo.h>
#include <glog/logging.h>
#include <pango/pangocairo.h>

#include "standin/Artwork.h"
#include "standin/Common.h"
#include "standin/Ffmpeg.h"
#include "standin/Matroska.h"

namespace standin {

namespace fs = std::filesystem;

namespace {

// The music of one piece. An AAC packet holds 1024 samples, which at 32,000 per second last 32 ms;
// 100 packets last 3200 ms. kPieceTime has to be the same, or the sound would have gaps or
// overlaps between pieces. Change these constants together.
constexpr int kPackets = 100;
constexpr int kPacketTime = 32;
constexpr int kSamplesPerSecond = 32000;
constexpr int kMusicPieces = 10; // then it begins again
constexpr double kMargin = 1.14; // how much larger than the frame the scenery is

// Part of the names of kept pieces: raise it when films look or are packed differently.
constexpr char kEdition[] = "3";

// In the order of the viewer's list. A client plays the first that its viewer may have.
constexpr Films::Quality kQualities[] = {{"QUIBO_FD", 1920, 1080, 3600},
                                         {"QUIBO_HD", 1280, 720, 1900},
                                         {"QUIBO_SD", 960, 540, 1100},
                                         {"QUIBO_LD", 640, 360, 600}};

using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;
using Canvas = std::unique_ptr<cairo_t, decltype(&cairo_destroy)>;

Surface NewSurface(int width, int height, cairo_format_t format = CAIRO_FORMAT_RGB24)
{
    return {cairo_image_surface_create(format, width, height), cairo_surface_destroy};
}

// The units of an H.264 stream, without their start codes.
std::vector<std::string_view> Units(std::string_view stream)
{
    // The views point into the stream's memory, so the caller's string has to outlive them.
    std::vector<std::string_view> units;
    const std::string_view code("\0\0\1", 3);
    std::size_t start = stream.find(code);
    while (start != std::string_view::npos) {
        start += code.size();
        const std::size_t next = stream.find(code, start);
        std::string_view unit = stream.substr(start, next == std::string_view::npos ? next : next - start);
        // Start codes may have three or four bytes. The search finds the last three, which leaves
        // the extra zero at the end of the unit before; a unit itself does not end in a zero byte.
        while (!unit.empty() && unit.back() == '\0')
            unit.remove_suffix(1);
        if (!unit.empty())
            units.push_back(unit);
        start = next;
    }
    return units;
}

// Unit types of the H.264 standard, found in the low five bits of a unit's first byte.
enum Unit { kSlice = 1, kKeySlice = 5, kSequence = 7, kPicture = 8, kDelimiter = 9 };
int KindOf(std::string_view unit)
{
    // Needs at least one byte; Units leaves empty units out.
    return unit[0] & 31;
}

// Writes the number with its highest byte first: Length(300, 2) gives the bytes 0x01 0x2C.
// Whatever exceeds the given bytes is cut off.
std::string Length(std::size_t length, int bytes)
{
    std::string text;
    for (int shift = (bytes - 1) * 8; shift >= 0; shift -= 8)
        text += static_cast<char>(length >> shift);
    return text;
}

std::string DecoderRecord(const std::vector<std::string_view>& units)
{
    const auto find = [&](int kind) {
        const auto unit = std::ranges::find(units, kind, KindOf);
        return unit == units.end() ? std::string_view() : *unit;
    };
    const std::string_view sequence = find(kSequence);
    const std::string_view picture = find(kPicture);
    // Bytes 1 to 3 of the sequence unit, its profile and level, are copied below. An empty result
    // says that one of the two units is missing.
    if (sequence.size() < 4 || picture.empty())
        return {};
    // The decoder configuration that Matroska keeps for H.264. 0xFF announces four-byte unit
    // lengths, which must agree with Length(unit.size(), 4) in Frames; 0xE1 announces one sequence
    // unit, and the later 0x01 one picture unit.
    return "\x01" + std::string(sequence.substr(1, 3)) + "\xFF\xE1" + Length(sequence.size(), 2) +
           std::string(sequence) + "\x01" + Length(picture.size(), 2) + std::string(picture);
}

// The frames of a stream whose frames begin with delimiters.
std::vector<matroska::Frame> Frames(const std::vector<std::string_view>& units, int frame_time)
{
    std::vector<matroska::Frame> frames;
    for (const std::string_view unit : units) {
        if (KindOf(unit) == kDelimiter) {
            // Times are counted, not read from the stream: the third frame at 40 ms begins at 80.
            // This holds because Shoot asks for no B-frames, so frames arrive in the order in
            // which they are shown.
            frames.push_back({1, static_cast<int>(frames.size()) * frame_time, false, {}});
        } else if (!frames.empty() && (KindOf(unit) == kSlice || KindOf(unit) == kKeySlice)) {
            frames.back().key = KindOf(unit) == kKeySlice;
            // Several slices of one frame are joined, each behind its length in place of a start
            // code. Sequence and picture units are left out here, as the film's head carries them.
            frames.back().bytes += Length(unit.size(), 4) + std::string(unit);
        }
    }
    return frames;
}

void SetColour(cairo_t* canvas, unsigned colour, double alpha)
{
    // Takes 0xRRGGBB; red is not masked, so the colour must fit into 24 bits.
    cairo_set_source_rgba(canvas, (colour >> 16) / 255.0, (colour >> 8 & 255) / 255.0, (colour & 255) / 255.0, alpha);
}

void Write(cairo_t* canvas, const std::string& text, const char* font, double x, double y, double alpha)
{
    // Threads that draw films at the same time take turns at text.
    const std::lock_guard turn(artwork::fonts);
    const std::unique_ptr<PangoLayout, decltype(&g_object_unref)> layout(pango_cairo_create_layout(canvas),
                                                                         g_object_unref);
    const std::unique_ptr<PangoFontDescription, decltype(&pango_font_description_free)> face(
        pango_font_description_from_string(font), pango_font_description_free);
    pango_layout_set_font_description(layout.get(), face.get());
    pango_layout_set_text(layout.get(), text.c_str(), -1);
    // Draws the text twice: a dark copy two units to the right and below, then the white one over
    // it.
    for (const auto& [shift, shade] : {std::pair{2.0, 0}, {0.0, 255}}) {
        cairo_set_source_rgba(canvas, shade, shade, shade, shade ? alpha : 0.45);
        cairo_move_to(canvas, x + shift, y + shift);
        pango_cairo_show_layout(canvas, layout.get());
    }
}

} // namespace

std::string Films::Film::Name() const
{
    // Names both kept pieces and sceneries. The frame time is not part of it, because SetFrameTime
    // gives each frame time its own folder.
    return title->key + "." + std::to_string(episode) + "." + quality->code + "." + kEdition;
}

int Films::Film::Pieces() const
{
    // Seconds gives multiples of 16, and 16 s are exactly five pieces of 3200 ms, so nothing is
    // cut off: 592 s make 185 pieces.
    return Seconds(*title, episode) * 1000 / kPieceTime;
}

std::uint64_t Films::Film::Place() const
{
    // Room for the video at the quality's rate, plus 48 KiB for music and packaging. 1900 kilobits
    // over 3200 ms need 760,000 bytes, which makes a place of 809,152.
    return quality->kilobits * 1000 / 8 * kPieceTime / 1000 + 48 * 1024;
}

// What is drawn once for all frames of a film.
struct Films::Scenery {
    // The title's picture, larger than the frame by kMargin so that the camera can move over it.
    Surface ground{nullptr, cairo_surface_destroy};
    // One soft spot of light, stamped many times into each frame.
    Surface light{nullptr, cairo_surface_destroy};
};

// Shows a film as one file that can be read from any offset: the head, then places of equal size.
// It remembers the last piece, so reading on in small steps loads each piece once. Read changes
// that memory without a lock, so one Reader is for one thread at a time, and its Films must
// outlive it.
class Films::Reader : public Content {
public:
    Reader(Films& films, const Film& film) : films_(films), film_(film), head_(films.Head(film)) {}

    std::uint64_t Size() const override { return head_.size() + film_.Pieces() * film_.Place(); }

    std::string Read(std::uint64_t offset, std::size_t most) override
    {
        // A read ends at the end of the head or of a place and may give less than "most"; the
        // caller asks again from the new offset.
        if (offset < head_.size())
            return head_.substr(offset, most);
        const std::uint64_t at = offset - head_.size();
        const int number = static_cast<int>(at / film_.Place());
        if (number != number_) {
            piece_ = films_.Piece(film_, number);
            if (piece_.empty())
                return {};
            // Filling up to exactly one place is what lets the offset be divided into piece number
            // and position.
            piece_ += matroska::Filler(film_.Place() - piece_.size());
            number_ = number;
        }
        return piece_.substr(at % film_.Place(), most);
    }

private:
    Films& films_;
    Film film_;
    std::string head_;
    int number_ = -1;
    std::string piece_;
};

std::span<const Films::Quality> Films::Qualities()
{
    return kQualities;
}

const Films::Quality& Films::FindQuality(std::string_view code)
{
    const auto found = std::ranges::find(kQualities, code, &Quality::code);
    // An unknown code gets the last entry, the smallest picture.
    return found == std::end(kQualities) ? std::end(kQualities)[-1] : *found;
}

int Films::EpisodeNumber(const Title& title, std::int64_t episodeId)
{
    if (episodeId == 0)
        return 1;
    // Episode ids are the title's id times 1000 plus the episode: 5012003 is episode 3 of title
    // 5012. For a different title the result is 0, which is no valid episode.
    return episodeId / 1000 == title.id ? static_cast<int>(episodeId % 1000) : 0;
}

int Films::Seconds(const Title& title, int episode)
{
    const int minutes = title.IsFilm() ? 9 : 4;
    // The length looks random but is fixed by key and episode, as sizes and piece counts depend on
    // it. Films start from 540 to 629 s and end up between 528 and 624 after rounding down to a
    // multiple of 16; other titles lie between 240 and 320.
    return (minutes * 60 + static_cast<int>(Number(title.key + std::to_string(episode)) % 90)) / 16 * 16;
}

unsigned Films::Colour(const Title& title, int episode)
{
    // Neighbouring episodes lie far apart on the colour circle.
    const double turn = std::fmod(Number(title.key) % 360 / 360.0 + episode * (std::numbers::phi - 1), 1.0) * 6;
    // The part that slides within a sixth of the circle, while one of the others is full and one
    // is zero. At turn 1.5 it is 1 - |1.5 - 1| = 0.5.
    const double rise = 1 - std::fabs(std::fmod(turn, 2.0) - 1);
    const std::array<std::array<double, 3>, 6> parts{
        {{1, rise, 0}, {rise, 1, 0}, {0, 1, rise}, {0, rise, 1}, {rise, 0, 1}, {1, 0, rise}}};
    unsigned colour = 0;
    // Spreads 0 to 1 over 56 to 232, so each part fits a byte. Turn 1.5 picks {rise, 1, 0} and
    // gives 144, 232 and 56.
    for (const double part : parts[static_cast<std::size_t>(turn) % 6])
        colour = colour << 8 | static_cast<unsigned>(56 + part * 176);
    return colour;
}

Films::Films(const Catalogue& catalogue, const Pictures& pictures, fs::path cache)
    : catalogue_(catalogue), pictures_(pictures), cache_(std::move(cache))
{
    fs::create_directories(cache_);
}

Films::~Films() = default;

void Films::SetFrameTime(int milliseconds)
{
    frameTime_ = milliseconds;
    // Pieces of different frame times have the same names, hence the separate folder. The path is
    // extended without a lock, so call this once, before any film is opened. The time should
    // divide kPieceTime evenly, or the frames would not fill a piece.
    cache_ /= "every " + std::to_string(milliseconds) + " ms";
    fs::create_directories(cache_);
}

std::string Films::Address(const std::string& host, const Title& title, int episode, const std::string& quality,
                           const std::string& form) const
{
    return "https://" + host + "/films/" + title.key + "/" + std::to_string(episode) + "." + quality + "." + form +
           (form.find('?') == std::string::npos ? "?t=" : "&t=") + std::to_string(Now());
}

std::shared_ptr<Content> Films::Open(const std::string& name, const Parameters& parameters)
{
    const fs::path file = name; // TITLE/EPISODE.QUALITY.FORM
    // For "KEY/2.QUIBO_HD.mkv" the parent is "KEY", the stem is "2.QUIBO_HD" with the extension
    // ".QUIBO_HD", and atoi reads 2 up to the first dot.
    const auto title = std::ranges::find(catalogue_.Titles(), file.parent_path().string(), &Title::key);
    const auto quality = std::ranges::find_if(
        kQualities, [&](const Quality& one) { return file.stem().extension() == std::string(".") + one.code; });
    const int episode = std::atoi(file.filename().c_str());
    // A name without a number reads as episode 0 and is turned away here.
    if (title == catalogue_.Titles().end() || quality == std::end(kQualities) || episode < 1 ||
        episode > title->EpisodeCount())
        return nullptr;
    // Holds pointers to the title and the quality, so the catalogue's titles must stay in place
    // while the content is open.
    const Film film{&*title, episode, &*quality};
    if (file.extension() == ".m3u8")
        return List(film, parameters);
    if (file.extension() == ".ts")
        return OpenStream(film, parameters);
    return file.extension() == ".mkv" ? std::make_shared<Reader>(*this, film) : nullptr;
}

std::uint64_t Films::Size(const Title& title, int episode, const Quality& quality)
{
    // Building a Reader makes the head, which renders a piece first if the quality has no decoder
    // file yet; the first call may therefore take long.
    return Reader(*this, Film{&title, episode, &quality}).Size();
}

std::string Films::Head(const Film& film)
{
    // Every piece of a quality is decoded alike; whoever makes the first one notes how.
    const fs::path decoder = DecoderFile(*film.quality);
    if (!fs::exists(decoder))
        Piece(film, 0);
    // Piece does not draw when piece 0 is already kept, so the decoder file can still be missing.
    // MakePiece draws in any case, and Shoot then writes the file.
    if (!fs::exists(decoder))
        MakePiece(film, 0);
    return matroska::Head({film.quality->width, film.quality->height, frameTime_ * 1000000, ReadWhole(decoder),
                           kSamplesPerSecond, "\x12\x88"},
                          film.Pieces(), kPieceTime, film.Place());
}

fs::path Films::DecoderFile(const Quality& quality) const
{
    return cache_ / (std::string("decoder.") + quality.code + "." + kEdition);
}

std::string Films::Piece(const Film& film, int number)
{
    const fs::path kept = cache_ / (film.Name() + "." + std::to_string(number));
    const std::string name = kept.filename().string();
    {
        std::unique_lock lock(mutex_);
        // Waits while another thread makes the same piece. If that one failed, the file is still
        // missing, and the thread that wakes up makes it itself.
        made_.wait(lock, [&] { return !making_.contains(name); });
        if (!fs::exists(kept))
            making_.insert(name);
    }
    if (fs::exists(kept))
        return ReadWhole(kept);

    std::string piece;
    // An exception ends here, because the name must leave making_ below or waiting threads would
    // never go on. After a failed drawing the result is empty; if only keeping the piece failed,
    // it is still returned.
    try {
        piece = MakePiece(film, number);
        WriteWhole(kept, piece);
    } catch (const std::exception& problem) {
        LOG(ERROR) << "Films::Piece " << name << " " << problem.what();
    }
    const std::lock_guard lock(mutex_);
    making_.erase(name);
    // Threads waiting for different pieces share this condition, so all of them have to look.
    made_.notify_all();
    return piece;
}

std::string Films::MakePiece(const Film& film, int number)
{
    // Pictures that are hard to pack get a second try with half the room.
    for (const int kilobits : {film.quality->kilobits, film.quality->kilobits / 2, film.quality->kilobits / 4}) {
        const std::string stream = Shoot(film, number, kilobits);
        std::vector<matroska::Frame> frames = Frames(Units(stream), frameTime_);
        // Frame times are counted from the start of the piece and the next piece starts at a fixed
        // time, so a missing or extra frame would tear the film.
        if (static_cast<int>(frames.size()) != kPieceTime / frameTime_)
            throw std::runtime_error("ffmpeg made " + std::to_string(frames.size()) + " frames");
        const std::vector<std::string>& music = Music();
        // Each piece takes the next 100 packets of the loop. Piece 23 begins at 23 % 10 * 100 =
        // 300, piece 24 at 400, and piece 30 at 0 again.
        for (int packet = 0; packet < kPackets; ++packet)
            frames.push_back(
                {2, packet * kPacketTime, true, music[(number % kMusicPieces * kPackets + packet) % music.size()]});
        // Stable, so that a video frame stays before the music packet of the same time, as at 0
        // ms, where both begin.
        std::ranges::stable_sort(frames, {}, &matroska::Frame::time);
        std::string cluster = matroska::Cluster(static_cast<std::int64_t>(number) * kPieceTime, frames);
        // Leaves at least 9 bytes of the place to the filler that Reader appends.
        if (cluster.size() + 9 <= film.Place())
            return cluster;
    }
    throw std::runtime_error("a piece is too large for its place");
}

std::shared_ptr<const Films::Scenery> Films::GetScenery(const Film& film)
{
    const std::string name = film.Name();
    {
        // The lock is not held while painting. Two threads may therefore paint the same scenery;
        // the later one takes its place in the map, and the other lives on with whoever holds it.
        const std::lock_guard lock(mutex_);
        if (const auto found = sceneries_.find(name); found != sceneries_.end())
            return found->second;
    }
    const auto scenery = std::make_shared<Scenery>();
    const int width = static_cast<int>(film.quality->width * kMargin);
    const int height = static_cast<int>(film.quality->height * kMargin);
    scenery->ground = NewSurface(width, height);
    pictures_.Paint(Canvas(cairo_create(scenery->ground.get()), cairo_destroy).get(), *film.title, "wide", width,
                    height);

    {
        const Canvas tint(cairo_create(scenery->ground.get()), cairo_destroy);
        // A thin layer of the episode's colour tells episodes with the same picture apart.
        SetColour(tint.get(), Colour(*film.title, film.episode), 0.16);
        cairo_paint(tint.get());
    }

    const int size = film.quality->height / 6;
    // Unlike the ground it needs an alpha channel, as the spot fades to nothing towards its rim.
    scenery->light = NewSurface(size, size, CAIRO_FORMAT_ARGB32);
    const Canvas canvas(cairo_create(scenery->light.get()), cairo_destroy);
    const std::unique_ptr<cairo_pattern_t, decltype(&cairo_pattern_destroy)> glow(
        cairo_pattern_create_radial(size / 2.0, size / 2.0, 0, size / 2.0, size / 2.0, size / 2.0),
        cairo_pattern_destroy);
    cairo_pattern_add_color_stop_rgba(glow.get(), 0, 1, 0.95, 0.82, 0.85);
    cairo_pattern_add_color_stop_rgba(glow.get(), 0.12, 1, 0.9, 0.7, 0.45);
    cairo_pattern_add_color_stop_rgba(glow.get(), 0.4, 1, 0.85, 0.6, 0.10);
    cairo_pattern_add_color_stop_rgba(glow.get(), 1, 1, 0.8, 0.5, 0);
    cairo_set_source(canvas.get(), glow.get());
    cairo_paint(canvas.get());

    const std::lock_guard lock(mutex_);
    // Keeps at most nine, since a ground for 1920 x 1080 alone takes almost 11 MB. Clearing does
    // not harm a film being drawn, which holds its own shared pointer.
    if (sceneries_.size() > 8)
        sceneries_.clear();
    return sceneries_[name] = scenery;
}

std::string Films::Shoot(const Film& film, int number, int kilobits)
{
    const int width = film.quality->width;
    const int height = film.quality->height;
    const double unit = height / 1080.0;
    const unsigned colour = Colour(*film.title, film.episode);
    const std::shared_ptr<const Scenery> scenery = GetScenery(film);
    const Surface surface = NewSurface(width, height);
    const Canvas canvas(cairo_create(surface.get()), cairo_destroy);
    cairo_t* frame = canvas.get();

    // A frame depends on its time alone and on nothing drawn before, so pieces made in any order,
    // even by different threads, join without a jump.
    const auto draw = [&](double seconds) {
        // The camera drifts on a long loop and never stands still.
        const double x = (kMargin - 1) * width / 2 * (1 + std::sin(seconds / 9));
        // The sine moves the offset between 0 and the whole margin, about 151 lines of 1080, so
        // the frame stays over the ground.
        const double y = (kMargin - 1) * height / 2 * (1 + std::sin(seconds / 6.5 + 1));
        cairo_set_source_surface(frame, scenery->ground.get(), -x, -y);
        cairo_pattern_set_filter(cairo_get_source(frame), CAIRO_FILTER_BILINEAR);
        cairo_paint(frame);

        // Lights rise through the picture, each at its own pace.
        const double size = cairo_image_surface_get_width(scenery->light.get());
        for (int i = 0; i < 14; ++i) {
            const double pace = 0.02 + i % 5 * 0.006;
            // Runs from 0 to 1.2 and starts again. The centre moves from 1.1 frame heights, below
            // the picture, to -0.1 above it; half a spot is only a twelfth of the height, so the
            // jump back is not seen. At paces of 0.02 to 0.044 one rise takes 60 to 27 seconds.
            const double rise = std::fmod(seconds * pace + i * 0.37, 1.2);
            const double left = std::fmod(i * 0.618 + 0.05, 1.0) * width + std::sin(seconds * 0.5 + i) * 40 * unit;
            cairo_set_source_surface(frame, scenery->light.get(), left - size / 2, height * (1.1 - rise) - size / 2);
            // Swings between 0.05 and 0.65.
            cairo_paint_with_alpha(frame, 0.35 + 0.3 * std::sin(seconds * 1.3 + i * 2));
        }

        cairo_save(frame);
        // From here on, positions and font sizes are those of a 1920 x 1080 frame, whatever the
        // quality.
        cairo_scale(frame, unit, unit);
        SetColour(frame, colour, 1);
        cairo_rectangle(frame, 0, 0, 40, 1080);
        cairo_fill(frame);
        const int whole = static_cast<int>(seconds);
        char clock[16];
        std::snprintf(clock, sizeof(clock), "%02d:%02d", whole / 60, whole % 60);
        Write(frame, clock, "Noto Sans Display Light 76", 1640, 96, 0.92);
        Write(frame,
              film.title->name.In(Language::English) +
                  (film.title->IsFilm() ? "" : " · " + std::to_string(film.episode)),
              "Noto Sans 26", 84, 118, 0.85);
        cairo_restore(frame);
        // Pending drawing has to reach the memory before the pixels are read directly.
        cairo_surface_flush(surface.get());
    };

    // Process and thread are in the name, as two makers of the same piece must not write into one
    // file.
    const fs::path made = cache_ / (film.Name() + "." + std::to_string(number) + "." + std::to_string(kilobits) + "." +
                                    std::to_string(getpid()) + "-" + std::to_string(gettid()) + ".264");
    // Four fifths of the nominal rate, 1520k for 1900, to stay below what Place sets aside.
    const std::string rate = std::to_string(kilobits * 8 / 10) + "k";
    const std::string size = std::to_string(width) + "x" + std::to_string(height);
    const int frames = kPieceTime / frameTime_;
    const std::string count = std::to_string(frames);
    // Each piece must be decodable alone and have countable frames: one key frame at its start,
    // none at scene changes, and no B-frames. aud=1 writes the delimiters at which Frames
    // separates them. bgr0 is how cairo's RGB24 pixels lie in memory on little-endian machines.
    const bool succeeded =
        RunFfmpeg("-f rawvideo -pix_fmt bgr0 -r 1000/" + std::to_string(frameTime_) + " -s " + size +
                      " -i pipe:0 -vf scale=out_color_matrix=bt709:flags=fast_bilinear" +
                      " -pix_fmt yuv420p -colorspace bt709 -color_primaries bt709 -color_trc bt709" +
                      " -c:v libx264 -profile:v main -level 4.1 -bf 0 -g " + count + " -sc_threshold 0 -threads 1" +
                      " -x264-params aud=1:keyint=" + count + ":min-keyint=" + count + " -crf 21 -maxrate " + rate +
                      " -bufsize " + rate + " -preset " + (height > 600 ? "ultrafast" : "superfast") + " -f h264",
                  made, [&](int pipe) {
                      for (int i = 0; i < frames; ++i) {
                          draw((static_cast<double>(number) * kPieceTime + i * frameTime_) / 1000);
                          // Cairo's rows of four-byte pixels have no padding, so the picture can
                          // be written in one go.
                          WriteAll(pipe, cairo_image_surface_get_data(surface.get()),
                                   static_cast<std::size_t>(width) * height * 4);
                      }
                  });
    std::string stream = succeeded ? ReadWhole(made) : std::string();
    std::error_code ignored;
    // Removed before the result is judged, so that a failed run of ffmpeg does not leave its
    // output behind.
    fs::remove(made, ignored);
    if (stream.empty())
        throw std::runtime_error("ffmpeg failed");
    // Head reads this file right after a piece has been made, so it has to be there before Shoot
    // returns.
    if (const fs::path decoder = DecoderFile(*film.quality); !fs::exists(decoder))
        WriteWhole(decoder, DecoderRecord(Units(stream)));
    return stream;
}

void Films::Compose(const fs::path& file) const
{
    // Four slow chords that meet themselves again after 32 seconds: every tone and every swell fits in whole.
    constexpr int length = kMusicPieces * kPackets * 1024;
    // 1,024,000 samples at 32,000 per second are 32 seconds, the length of ten pieces.
    constexpr double loop = static_cast<double>(length) / kSamplesPerSecond;
    constexpr double chords[4][4] = {
        {110, 164.8, 220, 277.2}, {98, 146.8, 246.9, 293.7}, {87.3, 130.8, 220, 261.6}, {82.4, 164.8, 207.7, 246.9}};
    std::vector<float> tones(length);
    for (int chord = 0; chord < 4; ++chord) {
        for (const double tone : chords[chord]) {
            // Moves the tone to the nearest one with a whole number of waves in the loop, or the
            // seam would click: 164.8 Hz would make 5273.6 waves, so it becomes 5274 waves,
            // 164.8125 Hz.
            const double step = std::round(tone * loop) / loop * 2 * std::numbers::pi / kSamplesPerSecond;
            for (int i = 0; i < length; ++i) {
                // The swell of a chord: it peaks in the middle of its quarter, the first at 4 s,
                // and reaches 8 s to either side. Neighbouring chords thus fade into each other,
                // and the last one into the first.
                const double near =
                    std::cos(2 * std::numbers::pi * (static_cast<double>(i) / length - (chord + 0.5) / 4));
                if (near > 0)
                    tones[i] += static_cast<float>(0.028 * near * near * std::sin(step * i));
            }
        }
    }
    std::vector<std::int16_t> samples(length);
    // The numbers stay far within 16 bits: at most two chords sound at once and the squares of
    // their swells add up to 1, so four tones of 0.028 reach 0.112 at most, or 3584.
    std::ranges::transform(tones, samples.begin(), [](float tone) { return static_cast<std::int16_t>(tone * 32000); });

    const fs::path made = file.string() + "." + std::to_string(getpid());
    const bool succeeded =
        RunFfmpeg("-f s16le -ac 1 -ar " + std::to_string(kSamplesPerSecond) + " -i pipe:0 -c:a aac -b:a 56k -f adts",
                  made, [&](int pipe) {
                      // Three rounds, because Music takes the middle one, away from the encoder's
                      // start and end.
                      for (int round = 0; round < 3; ++round)
                          WriteAll(pipe, samples.data(), samples.size() * sizeof(samples[0]));
                  });
    if (!succeeded)
        throw std::runtime_error("ffmpeg makes no music");
    // Takes its final name only when complete, since Music trusts any file that it finds there.
    fs::rename(made, file);
}

const std::vector<std::string>& Films::Music()
{
    // If this throws, the flag stays unset and the next call tries again. Afterwards music_ no
    // longer changes, so it is read without a lock.
    std::call_once(musicOnce_, [this] {
        const fs::path file = cache_ / (std::string("music.") + kEdition);
        if (!fs::exists(file))
            Compose(file);
        const std::string stream = ReadWhole(file);
        // The middle round begins and ends in full swing.
        std::vector<std::string> packets;
        for (std::size_t at = 0; at + 7 < stream.size();) {
            const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(stream[at + i]); };
            // The 13-bit length of an ADTS frame, its header included. With low bits 0 in byte 3,
            // 0x1A in byte 4 and 0x40 in byte 5 it is 26 * 8 + 2 = 210.
            const std::size_t size = (byte(3) & 3U) << 11 | byte(4) << 3U | byte(5) >> 5U;
            // The header has two more bytes when a checksum follows, which a cleared lowest bit
            // announces. It is cut off, as Matroska holds bare AAC packets.
            const std::size_t head = byte(1) & 1U ? 7 : 9;
            packets.push_back(stream.substr(at + head, size - head));
            // Moves on by at least a header, so that a length of 0 cannot hold the loop in place.
            at += std::max<std::size_t>(size, 7);
        }
        constexpr int round = kMusicPieces * kPackets;
        // The middle round ends at packet 2000, so fewer packets cannot supply it.
        if (packets.size() < 2 * round)
            throw std::runtime_error("ffmpeg made no music");
        music_.assign(packets.begin() + round, packets.begin() + 2 * round);
    });
    return music_;
}

} // namespace standin
