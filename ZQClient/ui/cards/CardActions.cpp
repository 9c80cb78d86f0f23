/*
 * Turns clicks on cards into playback, links or the purchase window, and reports them as usage
 * events. The playing functions look up where the viewer stopped, start the player with a fresh
 * uuid and return that uuid, so that the report of the click names the same play. An empty uuid
 * means that nothing was started, and the callers here then report nothing.
 */
#include "ZQClient/ui/cards/CardActions.h"

#include "ZQClient/core/Constants.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/data/json/Digits.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/vip/OpenPurchase.h"
#include "utility/Client.h"
#include "utility/String.h"
#include "utility/System.h"

namespace {

constexpr char kVipButton[] = "VEMO VIP"; // in usage events
// A place names the quality that played there, perhaps on a telephone or before a membership.
constexpr char kQualityChosenHere[] = "";

// A click event that names its card's place.
template <class Event>
Event MakeClickEvent(const CCustomBaseBox& card)
{
    // Event can be any type with these four source fields. The prefixes are joined to channel and
    // section here, which FollowJump leaves out on purpose for its own event.
    const PlaySourceInfo source = card.GetSource();
    Event event;
    event.sourcePage = source.page;
    event.sourceChannel = pingback::JoinSource(source.channelPrefix, source.channel);
    event.sourceSection = pingback::JoinSource(source.sectionPrefix, source.section);
    event.sourceLocation = std::to_string(card.GetSourceLocation());
    return event;
}

// Gives the uuid of the play, or nothing without a player.
std::string Resume(const PlaySourceInfo& source, const std::string& content_id, int category,
                   const channel::HistoryAlbumStruct& place)
{
    // The player is asked for before a uuid is made, so that an empty result reliably means that
    // no play began.
    CPlayerInterface* player = NeedPlayer();
    if (!player)
        return {};
    const std::string uuid = utility::uuid::GenerateGUID();
    player->PlayFromHistory(content_id, category, place.contentEpisodeId, uuid, source, place.ProgressMs(),
                            static_cast<float>(place.rate), kQualityChosenHere);
    return uuid;
}

} // namespace

channel::HistoryAlbumStruct FindPlace(std::uint64_t content_id, const channel::HistoryAlbumStruct& told)
{
    const auto* here = CLocalData::GetInstance().GetWatchHistory().Find(std::to_string(content_id));
    // With equal timestamps the record of this computer wins. An id of 0 stands for no content, so
    // a local record is not used for it.
    return here && content_id != 0 && here->timestamp >= told.timestamp ? *here : told;
}

std::string StartPlaying(const PlaySourceInfo& source, const CardContent& content,
                         const channel::HistoryAlbumStruct& place)
{
    CPlayerInterface* player = NeedPlayer();
    if (!player || content.id == 0)
        return {};
    const std::string id = std::to_string(content.id);
    // Only a place with an episode can be resumed. Without one the content goes through the plain
    // Play call.
    if (!place.contentEpisodeId.empty())
        return Resume(source, id, content.category, place);
    const std::string uuid = utility::uuid::GenerateGUID();
    player->Play(id, content.category, uuid, source, 0);
    return uuid;
}

std::string StartEpisode(const PlaySourceInfo& source, const CardContent& content, int number)
{
    CPlayerInterface* player = NeedPlayer();
    if (!player || content.id == 0)
        return {};
    // Only the playing rate is taken from the history here; the episode is the one the caller
    // asked for, even if the viewer stopped in another.
    const channel::HistoryAlbumStruct place = FindPlace(content.id);
    const std::string uuid = utility::uuid::GenerateGUID();
    player->PlayEpisodeOfDrama(std::to_string(content.id), content.category, number, uuid, source, -1,
                               static_cast<float>(place.rate), kQualityChosenHere);
    return uuid;
}

std::string StartFromHistory(const PlaySourceInfo& source, const std::string& content_id, int category)
{
    // The number serves only to look up the place. The player gets the id as the caller wrote it.
    return Resume(source, content_id, category, FindPlace(data::WholeNumber(content_id)));
}

bool PlayOnClick(const CCustomBaseBox& card, const CardContent& content, const channel::HistoryAlbumStruct& told)
{
    const PlaySourceInfo source = card.GetSource(content.title);
    // The place told by the card is only a candidate: a local record that is as new or newer
    // replaces it.
    const std::string uuid = StartPlaying(source, content, FindPlace(content.id, told));
    if (uuid.empty())
        return false;
    // Two events go out for one click: the play with its uuid, and then the click on the card with
    // its place.
    pingback::SendVideoPlayClick(uuid, source.title, std::to_string(content.id), content.category, source);
    ReportContentClick(card, content);
    return true;
}

bool ResumeOnClick(const CCustomBaseBox& card, const channel::HistoryAlbumStruct& shown)
{
    // Both ids are needed to resume. Without them nothing is started or reported, and the caller
    // learns it from the result.
    if (shown.contentId.empty() || shown.contentEpisodeId.empty())
        return false;
    const channel::AlbumStruct album = channel::historyparser::MakeHistoryAlbum(shown);
    // The local record may be newer than what the card shows. Playback and the play event then use
    // its episode and progress, while the title still comes from the card's record.
    const channel::HistoryAlbumStruct record = FindPlace(album.id, shown);
    const PlaySourceInfo source = card.GetSource(album.title);
    const std::string uuid = Resume(source, record.contentId, record.category, record);
    if (uuid.empty())
        return false;
    pingback::SendVideoPlayClick(uuid, source.title, record.contentId, record.category, source);
    // The play is reported in any case, but an id of 0 could not name the content in the second
    // event.
    if (album.id != 0)
        ReportContentClick(card, {static_cast<std::uint64_t>(album.id), album.category, album.title});
    return true;
}

void ReportContentClick(const CCustomBaseBox& card, const CardContent& content)
{
    auto event = MakeClickEvent<PingbackContentClickEvent>(card);
    event.contentName = utility::string::ws2s(content.title);
    event.contentId = std::to_string(content.id);
    event.contentType = pingback::CategoryName(content.category);
    pingback::SendContentClick(event);
}

bool FollowJump(const CCustomBaseBox& card, const std::string& address)
{
    if (address.starts_with(kJumpOuterPrefix)) {
        // Only what follows the prefix is the address to open.
        utility::system::OpenLink(address.substr(kJumpOuterPrefix.size()));
        return true;
    }
    if (!address.starts_with(kJumpInnerPrefix))
        return false;
    CMainInterface* main = GetMainInterface();
    if (address == kJumpVipCharge) {
        const PlaySourceInfo source = card.GetSource(); // usage events want it without the numbers here
        PingbackModularClickEvent event;
        event.buttonName = kVipButton;
        event.sourcePage = source.page;
        event.sourceChannel = source.channel;
        event.sourceSection = source.section;
        OpenPurchase(event);
    } else if (main && address == kJumpComingSoon)
        main->SelectComingSoonChannel();
    else if (main && address == kJumpCategory)
        main->SelectAllCategoryChannel();
    // An inner link is taken as followed even when its place is not known here or there is no main
    // window. A caller that plays the album on false, such as CBlockAlbumBox, then does nothing
    // more.
    return true;
}

void OpenVipFromCard(const CCustomBaseBox& card)
{
    // Unlike the VIP link in FollowJump, this event carries the joined prefixes and the card's
    // location.
    auto event = MakeClickEvent<PingbackModularClickEvent>(card);
    event.buttonName = kVipButton;
    OpenPurchase(event);
}
