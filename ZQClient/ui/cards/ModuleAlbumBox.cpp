/*
 * Provides the wide card of a module and a variant that can be ticked in an edit mode. ShowEntry
 * puts in the texts and the cover's address, and SetItemSize scales the parts to the room the card
 * gets. A click on the tickable card ticks it while its select box is shown and plays it
 * otherwise. Resume starts a title from the history and reports the click once that has worked.
 */
#include "ZQClient/ui/cards/ModuleAlbumBox.h"

#include <algorithm>

#include "ZQClient/net/NetManager.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "uikit/automation/UIAProvider.h"
#include "utility/FileSystem.h"

namespace {

constexpr ui::CSize kFirstModuleSize{279, 207};
// A card 279 wide gets a poster of 157, the fraction being cut off.
constexpr double kCoverProportion = 0.5644; // height over width
constexpr int kHighestSmallCard = 160;

} // namespace

// ---- CModuleAlbumBox

CModuleAlbumBox::CModuleAlbumBox()
{
    SetCornerFont(L"system_bold_14");
    load_only_in_window_ = false;
}

void CModuleAlbumBox::ShowEntry(const std::string& title, const std::string& cover_url, const AlbumExtraInfo& info)
{
    if (!IsBuilt())
        return;
    // Set in album_, where the card keeps the address of its poster.
    album_.imageUrl = cover_url;
    title_->SetUTF8Text(title);
    poster_->SetUTF8ToolTipText(title);
    desc_->SetTextId(FormatEpisodeCountText(info.resourceStatus, info.resourceNum));
    // An empty description would have no name for a screen reader, so the title lends it one. It
    // is chosen after the text is set.
    desc_->GetUIAProvider()->SetLabelledBy(desc_->GetText().empty() ? *title_ : *desc_); // it takes a click anyway
    SetExtraInfo(info);
}

std::string CModuleAlbumBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 450, 254);
}

std::wstring CModuleAlbumBox::GetPosterFolder() const
{
    return utility::fs::FileSystem::get_history_cache_dir();
}

void CModuleAlbumBox::SetItemSize(ui::CSize size)
{
    if (!IsBuilt())
        return;
    // Heights scale from a card of 207. At 150 the title would get 22 * 150 / 207 = 15 and is
    // raised to 17, with the smaller font; at 207 it gets the full 22 and the larger one.
    const bool is_small = size.cy <= kHighestSmallCard;
    SetFixedWidth(size.cx);
    SetFixedHeight(size.cy);
    poster_->SetFixedHeight(static_cast<int>(size.cx * kCoverProportion));
    // Never lower than a line of their letters.
    title_->SetFixedHeight(std::max(22 * size.cy / kFirstModuleSize.cy, is_small ? 17 : 20));
    title_->SetFont(is_small ? L"system_12" : L"system_14");
    desc_->SetFixedHeight(std::max(20 * size.cy / kFirstModuleSize.cy, is_small ? 14 : 17));
    desc_->SetFont(is_small ? L"system_10" : L"system_12");
}

// ---- CTickAlbumBox

bool CTickAlbumBox::BuildCard(const std::wstring& file)
{
    if (!BuildSkin(file, {{L"poster", poster_},
                          {L"default_poster_image", placeholder_, SkinPart::Optional},
                          {L"title", title_},
                          {L"desc", desc_},
                          {L"select", select_}}))
        return false;
    // Whether select_ is shown is itself the mark of the edit mode; no other flag is kept. It is
    // looked up at each click, so the handler stays the same in both modes.
    AttachClick([this](ui::EventArgs*) { return select_->IsOwnVisible() ? (select_->Activate(), true) : Play(); });
    for (const ui::EventType change : {ui::EventType::Select, ui::EventType::Unselect})
        When(*select_, change, [this] {
            // Looked up when the tick changes, so on_ticked may be set after the card was built,
            // or not at all.
            if (on_ticked)
                on_ticked(IsTicked());
        });
    SetFixedWidth(kFirstModuleSize.cx);
    SetFixedHeight(kFirstModuleSize.cy);
    return true;
}

void CTickAlbumBox::SetEditMode(bool on)
{
    if (!IsBuilt())
        return;
    // Copies the title as it is now, so the card should be filled before the mode is switched.
    // Leaving the mode takes the tick away, and no hidden tick stays behind.
    select_->SetToolTipText(title_->GetText());
    select_->SetVisible(on);
    if (!on)
        select_->Selected(false);
}

void CTickAlbumBox::Tick()
{
    if (IsBuilt())
        select_->Selected(true);
}

// Needs a built card, as it reads the title from its label.
bool CTickAlbumBox::Resume(const std::string& content_id, int category, std::int64_t played_id,
                           std::uint64_t clicked_id)
{
    const std::wstring title = title_->GetText();
    const PlaySourceInfo source = GetSource(title);
    // A negative category starts nothing. An empty id then stands for failure in both cases, and
    // nothing is reported.
    const std::string uuid = category < 0 ? "" : StartFromHistory(source, content_id, category);
    if (uuid.empty())
        return false;
    pingback::SendVideoPlayClick(uuid, source.title, std::to_string(played_id), category, source);
    // A clicked_id of 0 leaves out the content click; the play click was sent already.
    if (clicked_id != 0)
        ReportContentClick(*this, {clicked_id, category, title});
    return true;
}
