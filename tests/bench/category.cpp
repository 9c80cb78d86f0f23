// Scrolling through a thousand titles of the category page, in a main window of 1600 x 900.

#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/frame/browse/CategoryPageWindow.h"
#include "tests/bench/Measure.h"
#include "tests/bench/Scrolling.h"
#include "utility/FileSystem.h"

using utility::fs::FileSystem;

namespace {

// Their pictures lie in the cache already. Without a cursor the page asks for no more.
std::vector<channel::FilteredDramaStruct> MakeTitles()
{
    std::filesystem::create_directories(FileSystem::get_album_cache_dir());
    std::vector<channel::FilteredDramaStruct> titles(1000);
    for (std::uint64_t id = 0; channel::FilteredDramaStruct & title : titles) {
        title.id = std::to_string(++id);
        title.domainType = 0;
        title.name = "A film with a long name " + title.id;
        title.score = "8.5";
        title.coverVerticalUrl = "https://pictures/" + title.id + ".png";
        bench::DrawPoster(id, PictureCachePath(title.coverVerticalUrl));
    }
    return titles;
}

void Measure()
{
    auto* window = new CCategoryPageWindow(channel::ChannelNavigatorStruct());
    window->Create(nullptr, L"page", WS_POPUP, 0, false, {144, 64, 1596, 896});
    window->ShowWindow();
    window->AppendAlbums(MakeTitles());
    desktop::RunFor(2000);

    auto& list = dynamic_cast<ui::ListBox&>(*window->FindControl(L"client"));
    const int steps = list.GetScrollRange().cy / 60;
    if (steps < 500)
        throw std::runtime_error("the page does not hold its titles");
    bench::Print("category_scroll_p95_ms", bench::MeasureScrolling(list, steps), "ms");
}

} // namespace

int main()
{
    bench::RunAsClient(Measure);
}
