/*
 * Makes small films with ffmpeg, each with some peculiarity, and checks that the player gets
 * through them. Make looks up the recipe of a film, builds the command from it and keeps the file
 * in the service's folder. Serve and ServeSubtitles then make the service answer with these films
 * and texts for an episode, by rules posted as its weather. The tests play them from the service
 * or, through the path that Make returns, as local files.
 */
#include "tests/player-window/OddFilms.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "tests/player-window/Theatre.h"
#include "utility/String.h"

namespace odd_films {

namespace {

constexpr int kSeconds = 12;
constexpr int kLongSeconds = 600;
// 2 * 60,000 / 1000 is 120 seconds, so these films turn green halfway.
constexpr int kPiecesSeconds = 2 * kTurnsGreenMs / 1000;

// The last two fields have defaults, so a recipe of four values is a Matroska file. At ten
// pictures a second, -g 10 gives it a whole picture every second.
struct Recipe {
    const char* film;
    int seconds;
    int sound;           // seconds
    const char* options; // ffmpeg's, after what it reads: picture, sound, a line of subtitles
    const char* form = "-g 10 -f matroska";
    const char* ending = ".mkv";
};

// Twenty pictures are two seconds, and pieces of six seconds can thus be cut exactly at a whole
// picture: 120 seconds make 20 pieces.
constexpr const char* kPieces = "-g 20 -f hls -hls_playlist_type vod -hls_time 6";
constexpr const char* kFragments = "-g 20 -f hls -hls_playlist_type vod -hls_time 6 -hls_segment_type fmp4";

// The maps count the inputs in the order of Make's command: 0 is the picture, 1 the sound, 2 the
// subtitles. Mapping 2 twice makes two tracks of the same text, and an input that is not mapped is
// left out of the film.
constexpr Recipe kRecipes[] = {
    {kUsual, kSeconds, kSeconds, "-map 0 -map 1"},
    {kOwnSubtitles, kSeconds, kSeconds,
     "-map 0 -map 1 -map 2 -map 2 -metadata:s:s:0 language=eng -metadata:s:s:1 language=ger -disposition:s:0 default"},
    {kShortSound, kSeconds, kSeconds - 8, "-map 0 -map 1"},
    {kNoSound, kSeconds, kSeconds, "-map 0"},
    {kNoLength, kSeconds, kSeconds, "-map 0 -map 1"},
    {kNoIndex, kLongSeconds, kLongSeconds, "-map 0 -map 1"},
    {kInPieces, kPiecesSeconds, kPiecesSeconds, "-map 0 -map 1", kPieces, ".m3u8"},
    {kInFragments, kPiecesSeconds, kPiecesSeconds, "-map 0 -map 1", kFragments, ".m3u8"},
};

// Compares the text of the names. The film has to be one of the table, since the result is used
// without a look at the end.
const Recipe& RecipeOf(const std::string& film)
{
    return *std::ranges::find(kRecipes, film, &Recipe::film);
}

// What a player does not know it leaves out.
void RemoveIndex(const std::string& file)
{
    std::stringstream bytes;
    bytes << std::ifstream(file).rdbuf();
    std::string film = bytes.str();
    // Only the last byte of each match is changed, so the file keeps its length and everything in
    // it its place. The search can go on from the same spot, because the changed bytes no longer
    // match.
    const std::string index = "\x1C\x53\xBB\x6B";
    for (std::size_t at = film.find(index); at != std::string::npos; at = film.find(index, at))
        film[at + 3] = '\x6C';
    std::ofstream(file) << film;
}

} // namespace

std::string Make(const StandIn& service, const std::string& film)
{
    const std::string file = (service.Folder() / "files" / (film + RecipeOf(film).ending)).string();
    // An existing file is taken as it is, so a changed recipe has no effect until the old file is
    // gone.
    if (std::filesystem::exists(file))
        return file;
    const Recipe& recipe = RecipeOf(film);
    const std::string subtitles = (service.Folder() / "own.srt").string();
    // Lasts ten minutes, as long as the longest film. The stream is a temporary and closes with
    // this statement, so ffmpeg finds the whole text.
    std::ofstream(subtitles) << "1\n00:00:00,000 --> 00:10:00,000\nThe film's own line\n";
    // The green box covers the blue picture from second 60 on, which a film of twelve seconds
    // never reaches. Into a pipe ffmpeg cannot go back to fill in the length and the index, hence
    // the detour through cat for the film without them.
    const std::string command =
        "ffmpeg -y -v error -f lavfi -i \"color=0x0000FF:s=160x90:r=10:d=" + std::to_string(recipe.seconds) +
        ",drawbox=c=0x00FF00:t=fill:enable='gte(t," + std::to_string(kTurnsGreenMs / 1000) + ")'\"" +
        " -f lavfi -i sine=d=" + std::to_string(recipe.sound) + " -i " + subtitles + " " + recipe.options +
        " -pix_fmt yuv420p -c:v libx264 -preset ultrafast " + recipe.form + " " +
        (film == kNoLength ? "- | cat > " : "") + file;
    REQUIRE(std::system(command.c_str()) == 0);
    if (film == kNoIndex)
        RemoveIndex(file);
    return file;
}

void Serve(const StandIn& service, const std::string& film, int episode, int seconds)
{
    Make(service, film);
    // Given as the total and as the free length, so that the whole film may be watched.
    const std::string length = std::to_string(seconds);
    service.Control("POST", "weather",
                    R"({"path": "/media/pc/getPlayInfo", "query": "episodeId=)" + std::to_string(1001000 + episode) +
                        R"(", "data": {"totalDuration": )" + length + R"(, "freeDuration": )" + length +
                        R"(, "mediaUrl": "https://)" + service.Host() + "/files/" + film + RecipeOf(film).ending +
                        "\"}}");
}

// The text goes into the JSON as it is, so it must not contain quotes, backslashes or line breaks.
void ServeSubtitles(const StandIn& service, int episode, const std::string& language, const std::string& text)
{
    service.Control("POST", "weather",
                    R"({"path": "/subtitles/lantern-tide/)" + std::to_string(episode) + "." + language +
                        R"(.srt", "body": ")" + text + R"("})");
}

} // namespace odd_films

TEST_CASE("an odd film plays to its end at once, and the next episode follows")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        const struct {
            std::string film;
            int seconds; // as the service has it
        } cases[] = {{odd_films::kUsual, 4},
                     {odd_films::kOwnSubtitles, 12},
                     {odd_films::kShortSound, 12},
                     {odd_films::kNoSound, 12},
                     {odd_films::kNoLength, 12}};
        for (const auto& [film, seconds] : cases) {
            CAPTURE(film);
            odd_films::Serve(service, film, 1, seconds);
            // Neither an empty file nor one without a single subtitle may keep the film from
            // playing.
            odd_films::ServeSubtitles(service, 1, "en", "");
            odd_films::ServeSubtitles(service, 1, "fr", "no subtitles at all");
            // Empties the list of requests before the film starts, so that those counted below
            // belong to this film alone.
            service.Control("DELETE", "requests");
            player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 0, 1, {});
            // The longer one counts.
            const auto& length = Theatre::Find<ui::Label>(player.GetCoverHWND(), L"time_all");
            // For the usual film the service says 4 seconds and the file 12, and 12 must show.
            CHECK(Theatre::WaitUntil([&] { return length.GetText() == L" / 00:12"; }));
            // A stall also ends the wait, so that a failure shows at once in the check that
            // follows.
            CHECK(Theatre::WaitUntil([&] {
                return player.GetPlayInfo().record.episodeId == "1001002" ||
                       player.GetPlayState() == PLAY_STATE_STALLED_OUT;
            }));
            CHECK(Theatre::Plays(player));
            // No part of it comes twice.
            const std::string asked = service.Control("GET", "requests?path=/media/pc/getPlayInfo");
            const std::size_t first = asked.find("episodeId=1001001");
            CHECK(first != std::string::npos);
            // Starts one character after the first match, so that it finds only a second request
            // for the same episode.
            CHECK(asked.find("episodeId=1001001", first + 1) == std::string::npos);
            player.ClosePlayer();
            service.Control("DELETE", "weather");
        }
    });
}

TEST_CASE("a film that ends long before the service says so ends there when it does so again")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        // The film stops after 12 of the 60 seconds and states no length of its own that could
        // settle the matter.
        odd_films::Serve(service, odd_films::kNoLength, 1, 60);
        player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 0, 1, {});
        CHECK(Theatre::WaitUntil([&] {
            return player.GetPlayInfo().record.episodeId == "1001002" ||
                   player.GetPlayState() == PLAY_STATE_STALLED_OUT;
        }));
        CHECK(Theatre::Plays(player));
        player.ClosePlayer();
    });
}

TEST_CASE("a film of the viewer's own may be odd, too, and keeps its last picture when more of it is asked for")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        for (const std::string film : {odd_films::kShortSound, odd_films::kNoLength}) {
            CAPTURE(film);
            // Played from its path, without Serve, so no service gives a length here.
            player.DoBeforePlayLocalEpisode(utility::string::s2ws(odd_films::Make(service, film)), {});
            REQUIRE(Theatre::Plays(player));
            REQUIRE(Theatre::Reaches(player, PLAY_STATE_NO_NEXT_EPISODE));
            const int end = player.GetTime();
            // The sound of the first film ends after four seconds, so an end beyond nine shows
            // that the picture decides.
            CHECK(end > 9000);
            // Both ask for a place at or past the end, and neither may move the time or leave the
            // ended state.
            player.SeekBy(15);
            player.SeekToRatio(1);
            CHECK(player.GetPlayState() == PLAY_STATE_NO_NEXT_EPISODE);
            CHECK(player.GetTime() == end);
            // Going back from about 12 to 7 seconds has to set the ended film playing without a
            // call of Start.
            player.SeekBy(-5);
            CHECK(Theatre::Plays(player));
            player.ClosePlayer();
        }
    });
}
