/*
 * Spoils pictures on the first page, and checks on another page that the posters there still fill.
 * SendBadPictures puts a broken file where the service takes its replacement from and restarts the
 * client; CheckPictures judges by the pixels on the screen.
 */
#include "tests/soak/Checks.h"
#include "tests/soak/Steps.h"

#include <algorithm>
#include <set>

#include "tests/e2e/ClientFiles.h"
#include "tests/support/BadPictures.h"
#include "utility/FileSystem.h"

using e2e::WaitUntil;

namespace soak {

// The first page is loaded anew, and some of its pictures are none.
void SendBadPictures(Run& run, Dice& dice)
{
    static const std::vector<bad_pictures::File> bad = bad_pictures::All();
    const bad_pictures::File& picture = bad[dice.Below(static_cast<int>(bad.size()))];
    const std::string times = std::to_string(1 + dice.Below(12));
    packages::WriteFile(packages::Path(std::getenv("XDG_DATA_HOME")) / "vemo-standin/files/picture", picture.bytes);
    run.Say(times + " times " + picture.name + " in place of a picture");
    run.viewer.service.Spoil(R"({"path": "/pictures/*", "times": )" + times + R"(, "location": "/files/picture"})");
    // The client has to be gone before its cache is emptied, and the cache emptied before the
    // start: a picture kept there would not be asked for, and the bad one not met.
    run.client.reset();
    std::filesystem::remove_all(utility::fs::FileSystem::get_album_cache_dir());
    run.StartClient();
    Expect(static_cast<bool>(run.Seen("poster", 60000)), "the first page does not come");
    Pause(3000);
}

// On another page, as nobody asks at once again for what was no picture.
void CheckPictures(Run& run)
{
    const auto has_picture = [&](const desktop::Element& poster) {
        const desktop::Picture shown = run.viewer.screen.Look(poster.Place());
        // More than 100 different colours make a picture; a plain area has far fewer.
        return std::set<std::uint32_t>(shown.pixels.begin(), shown.pixels.end()).size() > 100;
    };
    const auto is_full = [&] {
        std::vector<desktop::Element> posters;
        for (const desktop::Element& window : run.viewer.reader.Windows())
            for (const desktop::Element& poster : window.FindAll("poster"))
                if (poster.Has("showing"))
                    posters.push_back(poster);
        // More than half must be filled: 7 of 12, or 7 of 13. With no poster showing, 0 > 0 fails,
        // so a page without posters is not taken for full.
        return std::ranges::count_if(posters, has_picture) > std::ssize(posters) / 2;
    };
    Expect(run.Click("navigator_103"), "the channels have gone");
    Expect(WaitUntil(is_full, 20000), "the posters stay empty");
}

} // namespace soak
