/*
 * Starts a title found by a search and reports the click, and draws the VIP mark on episode
 * buttons. The reports come after the start, since the play event carries the id that the start
 * returns.
 */
#include "ZQClient/ui/cards/SearchActions.h"

#include "ZQClient/pingback/Pingback.h"
#include "utility/String.h"

namespace {

constexpr int kCornerWidth = 23;

} // namespace

bool PlaySearchedAlbum(const SearchedAlbum& album, std::optional<int> episode)
{
    // Without an episode it goes on from the place that FindPlace gives for the title.
    const std::string uuid = episode ? StartEpisode(album.source, album.content, *episode)
                                     : StartPlaying(album.source, album.content, FindPlace(album.content.id));
    // Nothing has started, so neither event is sent.
    if (uuid.empty())
        return false;
    pingback::SendVideoPlayClick(uuid, album.source.title, std::to_string(album.content.id), album.content.category,
                                 album.source);
    ReportSearchClick(album.content, album.position);
    return true;
}

void ReportSearchClick(const CardContent& content, int position)
{
    PingbackContentClickEvent event;
    event.contentName = utility::string::ws2s(content.title);
    event.contentId = std::to_string(content.id);
    event.contentType = pingback::CategoryName(content.category);
    event.sourcePage = kSearchPageName;
    event.sourceSection = kHotSearchSection;
    event.sourceLocation = std::to_string(position);
    pingback::SendContentClick(event);
}

void ShowVipCorner(ui::Control& episode, bool show)
{
    // The mark ends at the right edge: a button 51 wide gives the place 28,0,51,12. A later change
    // of width needs another call.
    const int width = episode.GetFixedWidth();
    const std::wstring place = std::to_wstring(width - kCornerWidth) + L",0," + std::to_wstring(width) + L",12";
    episode.SetForeStateImage(ui::kNormal, show ? L"file='player/vip_episode_corner.png' dest='" + place + L"'" : L"");
}
