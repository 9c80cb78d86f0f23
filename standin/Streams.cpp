/*
 * Turns films into MPEG transport streams and writes playlists for them. List puts first, count
 * and cut into the address of each entry; OpenStream reads them back and has MakeStream send the
 * head and those pieces through ffmpeg. Without a count it gives a Stream instead, which makes one
 * piece at a time as it is read and pads each to the same length, so that its size is known before
 * anything is made.
 */
#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include <unistd.h>

#include "standin/Common.h"
#include "standin/Ffmpeg.h"
#include "standin/Films.h"

// Films as transport streams: one file, or a list of pieces.
namespace standin {

namespace fs = std::filesystem;

namespace {

constexpr std::size_t kPacket = 188;

class Text : public Content {
public:
    explicit Text(std::string text) : text_(std::move(text)) {}

    std::uint64_t Size() const override { return text_.size(); }
    std::string Read(std::uint64_t offset, std::size_t most) override { return text_.substr(offset, most); }

private:
    std::string text_;
};

// A missing or unreadable number counts as 0 and is then raised to least: "seconds=2" with a least
// of 6 gives 6.
int Count(const Films::Parameters& parameters, const std::string& name, int least)
{
    const auto found = parameters.find(name);
    return std::max(least, found == parameters.end() ? 0 : std::atoi(found->second.c_str()));
}

} // namespace

// Each of its pieces has a place of its own, as in the usual file; packets that say nothing fill it up.
class Films::Stream : public Content {
public:
    Stream(Films& films, const Film& film) : films_(films), film_(film) {}

    std::uint64_t Size() const override { return film_.Pieces() * Place(); }

    // Gives no more than the rest of one piece, so the answer can be shorter than most and the
    // reader goes on from there. The offset has to lie below Size().
    std::string Read(std::uint64_t offset, std::size_t most) override
    {
        const int number = static_cast<int>(offset / Place());
        // The last piece is kept, so reading on within it does not run ffmpeg again.
        if (number != number_) {
            piece_ = films_.MakeStream(film_, {number, 1, 0});
            if (piece_.size() > Place())
                throw std::runtime_error("a piece is too large for its place");
            // Null packets, which players drop: 4 bytes of header and 184 of filling. Place() is a
            // multiple of 188, so whole packets end exactly on it.
            while (piece_.size() < Place())
                piece_ += "\x47\x1F\xFF\x10" + std::string(kPacket - 4, '\xFF');
            number_ = number;
        }
        return piece_.substr(offset % Place(), most);
    }

private:
    // An eighth more than the film's own place, in whole packets, and 300 packets on top: 188000
    // becomes 211500, which is 1125 packets, then 1425, or 267900 bytes. It depends on the film
    // alone, so Size and Read agree.
    std::uint64_t Place() const { return (film_.Place() * 9 / 8 / kPacket + 300) * kPacket; }

    Films& films_;
    Film film_;
    int number_ = -1;
    std::string piece_;
};

std::shared_ptr<Content> Films::OpenStream(const Film& film, const Parameters& parameters)
{
    const int count = Count(parameters, "count", 0);
    if (count == 0)
        return std::make_shared<Stream>(*this, film);
    // Keeps the range inside the film: of 10 pieces, first=8 and count=5 give the last two.
    const int first = std::min(Count(parameters, "first", 0), film.Pieces() - 1);
    return std::make_shared<Text>(
        MakeStream(film, {first, std::min(count, film.Pieces() - first), Count(parameters, "cut", 0)}));
}

std::shared_ptr<Content> Films::List(const Film& film, const Parameters& parameters) const
{
    // Rounds to the nearest whole number of pieces, since an entry cannot end within one.
    const int each = (Count(parameters, "seconds", 6) * 1000 + kPieceTime / 2) / kPieceTime;
    const int cuts = Count(parameters, "cuts", 0) * each;
    std::string list =
        "#EXTM3U\n#EXT-X-VERSION:3\n#EXT-X-TARGETDURATION:" + std::to_string((each * kPieceTime + 999) / 1000) +
        "\n#EXT-X-MEDIA-SEQUENCE:0\n";
    for (int first = 0, cut = 0; first < film.Pieces(); first += each) {
        // Both numbers are multiples of each, so the difference meets cuts exactly. From here on
        // the entries carry the new cut, and their times start again at zero.
        if (cuts > 0 && first - cut == cuts) {
            cut = first;
            list += "#EXT-X-DISCONTINUITY\n";
        }
        const int count = std::min(each, film.Pieces() - first);
        char entry[200];
        std::snprintf(entry, sizeof(entry), "#EXTINF:%.3f,\n%d.%s.ts?first=%d&count=%d&cut=%d&t=%s\n",
                      count * kPieceTime / 1000.0, film.episode, film.quality->code, first, count, cut,
                      parameters.contains("t") ? parameters.at("t").c_str() : "0");
        list += entry;
    }
    // Without the end mark a player takes the list for a live one and keeps loading it again.
    if (!parameters.contains("open"))
        list += "#EXT-X-ENDLIST\n";
    return std::make_shared<Text>(list);
}

std::string Films::MakeStream(const Film& film, const Part& part)
{
    std::string pieces = Head(film);
    for (int number = part.first; number < part.first + part.count; ++number)
        pieces += Piece(film, number);
    // Process and thread are in the name because several services can share the cache and several
    // threads can make the same film.
    const fs::path made = cache_ / (film.Name() + ".ts." + std::to_string(getpid()) + "-" + std::to_string(gettid()));
    // The times of the film are kept by -copyts and then moved back by the pieces before the cut,
    // so entries that share a cut follow one another without a gap.
    const bool succeeded = RunFfmpeg(
        "-v fatal -f matroska -i pipe:0 -map 0 -c copy -copyts -muxdelay 0 -muxpreload 0 -output_ts_offset -" +
            std::to_string(part.cut * kPieceTime) + "ms -mpegts_flags initial_discontinuity -f mpegts",
        made, [&](int pipe) { WriteAll(pipe, pieces.data(), pieces.size()); });
    std::string stream = succeeded ? ReadWhole(made) : std::string();
    std::error_code ignored;
    // Comes before the check, so that a failed run leaves no file behind either.
    fs::remove(made, ignored);
    if (stream.empty())
        throw std::runtime_error("ffmpeg made no transport stream");
    return stream;
}

} // namespace standin
