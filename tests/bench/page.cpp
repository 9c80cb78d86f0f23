// Scrolling a channel page of twenty rows at 1600 x 900.

#include <filesystem>

#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/frame/browse/ChannelPageWindow.h"
#include "ZQClient/ui/cards/HCacheCardBox.h"
#include "platform/window/Window.h"
#include "tests/bench/Scrolling.h"
#include "tests/desktop/Desktop.h"
#include "uikit/controls/ListBox.h"
#include "utility/FileSystem.h"

using utility::fs::FileSystem;

namespace {

constexpr int kRows = 20;
constexpr int kCards = 12;

// Its pictures lie in the cache already.
channel::ChannelPageStruct MakePage()
{
    // The folder must be there before the first poster is drawn into it.
    std::filesystem::create_directories(FileSystem::get_album_cache_dir());
    channel::ChannelPageStruct page;
    for (int row = 0; row < kRows; ++row) {
        channel::HomeSectionStruct section;
        section.homeSectionId = row + 1;
        section.homeSectionName = L"Popular this week";
        section.homeSectionType = "VIDEO_RECOMMEND";
        for (int card = 0; card < kCards; ++card) {
            channel::AlbumStruct album;
            // Numbers run from 1 to 240 over the whole page: row 1, card 3 gives 12 + 3 + 1 = 16.
            // Each album thus has an address and a picture file of its own.
            album.id = static_cast<std::uint64_t>(row * kCards + card + 1);
            album.title = L"A film with a long name " + std::to_wstring(album.id);
            album.score = 8.5F;
            album.imageUrl = "https://pictures/" + std::to_string(album.id) + ".png";
            // Drawn to the path that the cache derives from this very address, so nothing has to
            // be fetched while scrolling.
            bench::DrawPoster(album.id, PictureCachePath(album.imageUrl));
            section.recommendContentVOList.push_back(album);
        }
        page.recommendItems.push_back(section);
    }
    return page;
}

// The window must be shown and filled before its rows can be laid out, since the rows come from
// the page's data.
void Measure()
{
    auto* window = new CChannelPageWindow;
    window->Create(nullptr, L"page", WS_POPUP, 0, false, {0, 0, 1600, 900});
    window->ShowWindow();
    auto* list = dynamic_cast<ui::ListBox*>(window->FindControl(L"client"));
    window->LoadChannelPageData("1", MakePage(), false);
    // The cast is unchecked: every item of this list has to be a card box.
    for (ui::Control* row : list->GetItems())
        static_cast<CHCacheCardBox*>(row)->LayoutCards({190, 301}, 7);
    // Lets the message loop work off what the loading has set going, so that only the scrolling is
    // measured.
    desktop::RunFor(2000);

    bench::Print("page_scroll_p95_ms", bench::MeasureScrolling(*list, 130), "ms");
}

} // namespace

int main()
{
    bench::RunAsClient(Measure);
}
