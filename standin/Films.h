#pragma once

#include <condition_variable>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "standin/Catalogue.h"
#include "standin/Http.h"
#include "standin/Pictures.h"

namespace standin {

// Films that nobody has shot: the title's picture in slow motion, tinted in a colour that only this episode has,
// with a running clock and quiet music. A film is a Matroska file whose size and index are known before anything
// of it exists: its pieces of 3.2 seconds have fixed places, and each is made when somebody reads there.
class Films {
public:
    struct Quality {
        const char* code;
        int width;
        int height;
        int kilobits; // a second, at most
    };
    static std::span<const Quality> Qualities();
    static const Quality& FindQuality(std::string_view code); // the lowest when there is no such code

    static constexpr int kTrialSeconds = 60;
    static std::int64_t EpisodeId(const Title& title, int episode) { return title.id * 1000LL + episode; }
    static int EpisodeNumber(const Title& title, std::int64_t episodeId); // the first for 0; 0 for another title's
    static int Seconds(const Title& title, int episode);
    // The colour of the ribbon at the left edge of every frame, as 0xRRGGBB.
    static unsigned Colour(const Title& title, int episode);

    Films(const Catalogue& catalogue, const Pictures& pictures, std::filesystem::path cache);
    ~Films();

    // Once, before anybody reads; a part of 3200. A film of fewer pictures costs a busy machine less.
    void SetFrameTime(int milliseconds);

    // "form" is how the address shall end: "ts", "m3u8?seconds=10".
    std::string Address(const std::string& host, const Title& title, int episode, const std::string& quality,
                        const std::string& form = "mkv") const;

    // The film that the part of an address after /films/ names, in the form that it names; null when there is none.
    using Parameters = std::map<std::string, std::string>;
    std::shared_ptr<Content> Open(const std::string& name, const Parameters& parameters);

    // Makes what the player of somebody who is no member reads first of a title's first episode.
    void MakeBeginning(const Title& title) { Piece({&title, 1, &FindQuality("QUIBO_HD")}, 0); }

    // How many bytes the film has.
    std::uint64_t Size(const Title& title, int episode, const Quality& quality);

private:
    struct Film {
        const Title* title;
        int episode;
        const Quality* quality;

        std::string Name() const;
        int Pieces() const;
        std::uint64_t Place() const; // what a piece may need, and room for the element that fills it up
    };
    struct Part {
        int first; // of its pieces
        int count;
        int cut; // the piece at which its times begin
    };
    struct Scenery;
    class Reader;
    class Stream;

    // 100 packets of 1024 samples last as long as a whole number of frames.
    static constexpr int kPieceTime = 3200;

    // One piece of a film, as it stands in the file, without what fills its place up.
    std::string Piece(const Film& film, int number);
    std::string MakePiece(const Film& film, int number);
    std::string Shoot(const Film& film, int number, int kilobits);
    std::string Head(const Film& film);
    std::shared_ptr<Content> OpenStream(const Film& film, const Parameters& parameters);
    std::shared_ptr<Content> List(const Film& film, const Parameters& parameters) const;
    std::string MakeStream(const Film& film, const Part& part);
    std::shared_ptr<const Scenery> GetScenery(const Film& film);
    std::filesystem::path DecoderFile(const Quality& quality) const;
    const std::vector<std::string>& Music(); // the packets of one round
    void Compose(const std::filesystem::path& file) const;

    const Catalogue& catalogue_;
    const Pictures& pictures_;
    std::filesystem::path cache_;
    int frameTime_ = 40; // milliseconds

    std::mutex mutex_;
    std::condition_variable made_;
    std::set<std::string> making_; // the pieces that somebody is at work on
    std::map<std::string, std::shared_ptr<const Scenery>> sceneries_;
    std::once_flag musicOnce_;
    std::vector<std::string> music_;
};

} // namespace standin
