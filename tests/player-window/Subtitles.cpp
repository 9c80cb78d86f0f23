/*
 * Plays episodes whose subtitle files hold a known number of strokes, and counts the white strokes
 * on the screen to tell which file is shown. The files go into the service's folder first. Each
 * case then serves an episode that lists some of them, plays it, pauses it inside the one long
 * line, and compares the player's list with what appears. The player, its settings and the service
 * are shared by the cases, so each case begins with default subtitle settings and ends by closing
 * the player and taking back what it had served.
 */
#include <doctest/doctest.h>

#include <algorithm>
#include <fstream>

#include "ZQClient/data/env/EnvManager.h"
#include "tests/player-window/OddFilms.h"
#include "tests/player-window/Theatre.h"

namespace {

using Names = std::vector<std::pair<const char*, const char*>>; // a file and its language

// File "3" has one line for the whole film, of three strokes.
void MakeFiles(const StandIn& service)
{
    // The stream is a temporary, so the file is written out and closed at the end of each
    // statement. Calling it alone is enough to leave an empty file.
    const auto file = [&](const std::string& name) { return std::ofstream(service.Folder() / "files" / name); };
    file("empty");
    file("garbage") << "<html>There are no subtitles</html>";
    std::string line;
    // The line keeps growing over the rounds: "I " for file 1, "I I " for file 2, up to four
    // strokes for file 4. A file's name is thus the number that CountStrokes has to find.
    for (const char* name : {"1", "2", "3", "4"})
        file(name) << "1\n00:00:00,000 --> 00:10:00,000\n" << (line += "I ") << "\n";
}

void ServeEpisode(const StandIn& service, const char* film, const Names& files)
{
    odd_films::Serve(service, film, 1, 12);
    std::string list;
    for (const auto& [file, language] : files)
        list += (list.empty() ? R"({"language": ")" : R"(, {"language": ")") + std::string(language) +
                R"(", "languageAbbr": "", "translateType": 0, "subtitlingUrl": "https://)" + service.Host() +
                "/files/" + file + R"("})";
    service.Control("POST", "wishes", R"({"plain": true})");
    service.Control("POST", "weather",
                    R"({"path": "/cms/pc/movieDrama/get", "data": {
        "id": "1001", "category": 1, "tagList": [], "drameTypeVo": {}, "episodeVo": [
            {"id": 1001001, "seriesNo": 1, "totalTime": 12, "definitionList": [], "subtitlingList": [)" +
                        list + "]}]}}");
}

// In the line that shows.
int CountStrokes(CPlayerInterface& player, desktop::Desktop& screen)
{
    RECT place = platform::GetWindowRect(player.GetAnchorHWND());
    // Only the lower half of the window is looked at: with a top of 0 and a bottom of 900 it
    // begins at 450.
    place.top = (place.top + place.bottom) / 2;
    const desktop::Picture picture = screen.Look(place);
    std::vector<bool> is_white(picture.width + 1); // a column of the picture; none beyond it
    for (std::size_t i = 0; i < picture.pixels.size(); ++i)
        if (picture.pixels[i] == 0xFFFFFF)
            is_white[i % picture.width] = true;
    int count = 0;
    // Counts the right edge of each run of white columns, so the width of a stroke does not
    // matter. White columns 3, 4 and 7 give two strokes, at 4 and at 7.
    for (int x = 0; x < picture.width; ++x)
        count += is_white[x] && !is_white[x + 1];
    return count;
}

} // namespace

TEST_CASE("the list of subtitles names what shows")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn& service) {
        MakeFiles(service);
        // The digits in the last member are the files that should be listed, in their order. File
        // 2 drops out of the first case, having no language, while two files of one language both
        // stay. The empty file and the page of HTML drop out of the others.
        const struct {
            const char* film;
            Names files;
            std::string listed;
        } cases[] = {
            {odd_films::kUsual, {{"1", "English"}, {"2", ""}, {"3", "Español"}, {"4", "Español"}}, "134"},
            {odd_films::kUsual, {{"empty", "English"}, {"2", "Français"}, {"garbage", "Español"}, {"3", "عربي"}}, "23"},
            {odd_films::kOwnSubtitles, {{"garbage", "English"}, {"1", "Français"}, {"2", "Español"}}, "12"},
        };
        for (const auto& [film, files, listed] : cases) {
            CAPTURE(listed);
            // A language chosen in the case before would otherwise decide what shows first in this
            // one.
            CZQClientEnvManager::GetInstance().ChangeSettings([](auto& settings) { settings.subtitle = {}; });
            ServeEpisode(service, film, files);
            const auto shows = [&](int strokes) {
                return Theatre::WaitUntil([&] { return CountStrokes(player, screen) == strokes; });
            };
            const auto pause = [&] {
                REQUIRE(Theatre::Plays(player));
                player.Pause(PLAY_STATE_PAUSED);
                // Six seconds lies within the line, which runs from 0 to 10 minutes, and a paused
                // picture gives the count time to settle.
                player.SeekTo(6000);
            };
            player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 0, 1, {});
            pause();
            // Before anything is chosen, the first file of the list shows: "134" asks for one
            // stroke.
            CHECK(shows(listed.front() - '0'));
            const auto list = [&] {
                std::string names;
                // The address ends in the file's name, so its last character is the digit. A
                // wrongly listed "empty" would add a "y" and fail the comparison.
                for (const channel::SubTitleStruct& subtitle : player.GetPlayerSubtitleList())
                    names += subtitle.subtitlingUrl.back();
                return names;
            };
            CHECK(Theatre::WaitUntil([&] { return list() == listed; }));
            for (const channel::SubTitleStruct& subtitle : player.GetPlayerSubtitleList()) {
                player.SelectSubtitle(subtitle);
                CHECK(shows(subtitle.subtitlingUrl.back() - '0'));
            }
            // The choice holds for another stream, and so does none.
            for (const int strokes : {listed.back() - '0', 0}) {
                player.Stop(0);
                player.SetSubtitleLanguage({}, strokes ? SUBTITLE_SHOWN : SUBTITLE_OFF);
                REQUIRE(player.RePlay());
                pause();
                CHECK(Theatre::WaitUntil([&] { return list().size() == listed.size(); }));
                CHECK(shows(strokes));
            }
            player.ClosePlayer();
            service.Control("DELETE", "weather");
        }
        service.Control("POST", "wishes", R"({"plain": null})");
    });
}
