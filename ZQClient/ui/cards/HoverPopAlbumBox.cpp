/*
 * Fills the enlarged card with an album and plays a short loop of it on the poster. SetAlbumData
 * stops the running preview, shows the album and asks the service for an address; OnSimplePlayInfo
 * adds address and loop to preview_ and starts it if the mouse is on the poster. When the mouse
 * enters later, the stored address is used while it is fresh and asked for again once it is too
 * old. request_ tells whether an answer is still awaited and is cancelled when the album changes.
 */
#include "ZQClient/ui/cards/HoverPopAlbumBox.h"

#include <algorithm>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "ZQClient/ui/cards/CollectCheckBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "uikit/core/TextUtil.h"
#include "uikit/render/RenderContext.h"
#include "utility/String.h"
#include "utility/Time.h"

using utility::time::GetTickCountInMS;

namespace {

constexpr int kLoopLength = 20000;
// The loop ends this many milliseconds before a trial does.
constexpr int kBeforeTrialEnd = 4000;
constexpr std::uint64_t kLongestFilm = 1'000'000; // seconds; its milliseconds still fit an int

constexpr int kHoverIconSize = 16;
constexpr int kHoverIconRoom = 24; // with the gap to the caption

// Each part brings its separator in front: " / 2025 / Mystery" stays so behind a score, and
// becomes "2025 / Mystery" without one.
std::wstring TagLine(const channel::AlbumStruct& album)
{
    std::string line;
    for (const auto& [place, badge] : album.cornerInfoList)
        line += " / " + badge.name;
    if (album.releaseTime > 0)
        line += " / " + std::to_string(album.releaseTime);
    for (const std::string& tag : album.tagList)
        line += " / " + tag;
    if (album.score <= 0 && !line.empty()) // else it goes on where the score ends
        line.erase(0, 3);
    return utility::string::s2ws(line);
}

ui::Control* CreatePart(const std::wstring& name)
{
    return name == L"CollectCheckBox" ? new MainFrameCollectCheckBox(false) : nullptr;
}

} // namespace

CHoverPopAlbumBox::CHoverPopAlbumBox(CPreviewOwner& owner, std::function<void()> close,
                                     std::function<bool()> is_on_poster)
    : owner_(owner), close_(std::move(close)), is_on_poster_(std::move(is_on_poster))
{
    load_only_in_window_ = false;
    SetCornerFont(L"system_bold_14");
}

bool CHoverPopAlbumBox::CustomInit()
{
    ui::ButtonBox* body = nullptr;
    if (!BuildSkin(L"ctx/VHoverPopAlbumUI.xml",
                   {{L"poster", poster_},
                    {L"default_poster_image", placeholder_, SkinPart::Optional},
                    {L"body", body},
                    {L"title", title_label_},
                    {L"score", score_},
                    {L"tag", tag_},
                    {L"desc", desc_label_},
                    {L"play", play_}},
                   CreatePart))
        return false;
    When(*poster_, ui::EventType::MouseEnter, [this] { OnPosterMouseEnter(); });
    When(*poster_, ui::EventType::MouseLeave, [this] { owner_.StopPreviewIfLeft(); });
    // The card is used again after close_ has run, so close_ may hide the pop-up but must not
    // destroy it. The handler returns what OnClick returns.
    for (ui::Control* part : std::initializer_list<ui::Control*>{poster_, body, play_})
        part->AttachClick([this](ui::EventArgs*) { return close_(), OnClick(); });
    return true;
}

void CHoverPopAlbumBox::AttachClick(const ui::EventCallback& callback)
{
    if (play_ && callback)
        play_->AttachClick(callback);
}

void CHoverPopAlbumBox::SetAlbumData(const channel::AlbumStruct& album)
{
    if (!IsBuilt())
        return;
    // Stopped first, while the poster still shows the album that the preview belongs to.
    owner_.StopPreview();
    ClearAlbum();
    album_ = album;
    // Replaced in the card's own copy before HandlePosterImage runs, so that the poster takes the
    // wide cover.
    album_.imageUrl = album.coverHorizontalUrl;
    title_label_->SetText(album.title);
    score_->SetTextId(FormatScoreId(album.score));
    tag_->SetText(TagLine(album));
    desc_label_->SetText(utility::string::s2ws(album.introduction));
    SetExtraInfo({album.resourceStatus, album.resourceNum, -1, album.cornerInfoList, -1});
    HandlePosterImage();

    // A fresh request also drops the address of the album before. Until the answer comes, entering
    // the poster does nothing.
    preview_ = {.kind = PREVIEW_HOVER_POP, .content = GetContent()};
    RequestPreviewInfo();
}

std::string CHoverPopAlbumBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 300, 169);
}

// Icon and caption stand in the middle together.
void CHoverPopAlbumBox::SetPlayButton()
{
    if (!IsBuilt())
        return;
    const int caption =
        GetRenderContext().MeasureText(play_->GetText(), play_->GetFont(), ui::DT_SINGLELINE).GetWidth();
    // A button 120 wide and 36 high with a caption of 40 gives x = (120 - 40 - 24) / 2 = 28 and y
    // = 10, so the icon fills 28,10 to 44,26. A caption too wide for the button keeps the icon at
    // the left edge.
    const int x = std::max(play_->GetWidth() - caption - kHoverIconRoom, 0) / 2;
    const int y = (play_->GetHeight() - kHoverIconSize) / 2;
    play_->SetForeStateImage(ui::kNormal,
                             ui::TextUtil::Printf(L"file='public/button/btn_play_white.png' dest='%d,%d,%d,%d'", x, y,
                                                  x + kHoverIconSize, y + kHoverIconSize));
}

// ---- The preview

void CHoverPopAlbumBox::RequestPreviewInfo()
{
    request_.Cancel(); // an answer about the album before
    // The callback is weak: an answer that comes after a cancel, or after the card is gone, is
    // dropped.
    CDataCenter::GetInstance().RequestSimplePlayInfo(
        GetViewerToken(), album_.category, std::to_string(album_.id),
        request_.ToWeakCallback([this](const std::string& answer) { OnSimplePlayInfo(answer); }));
}

void CHoverPopAlbumBox::OnSimplePlayInfo(const std::string& answer)
{
    // Frees the request even when the answer is of no use, so that OnPosterMouseEnter may ask
    // again.
    request_.Cancel();
    if (answer.empty())
        return;
    const channel::PreviewStruct info = channel::drama_parser::ParsePreview(answer);
    // On a renewal the old address and its time stay as they were, so the next entry finds it too
    // old and asks once more.
    if (info.playUrl.empty() || info.totalDuration == 0)
        return;
    preview_.url = info.playUrl;
    preview_.loop = ChooseLoop(info.totalDuration, info.tryDuration, album_.category);
    preview_info_ticks_ = GetTickCountInMS();
    // The mouse may have been resting since before the answer, in which case no enter event would
    // come to start the preview.
    if (is_on_poster_() || IsMouseOver(*poster_))
        owner_.PreviewDrama(poster_, preview_);
}

// Starts a quarter into a film and halfway into anything else. A film of 7200 seconds gives
// 1,800,000 to 1,820,000 milliseconds; with a trial of 300 seconds the end moves to 296,000 and
// the start to 276,000. A trial of 10 seconds leaves 0 to 6000, and one of 4 seconds or less the
// default loop.
PreviewLoop CHoverPopAlbumBox::ChooseLoop(std::uint64_t total, std::uint64_t trial, int category)
{
    const auto milliseconds = [](std::uint64_t seconds) {
        // Capped before the multiplication, so the largest result is 1,000,000,000 and the loop
        // length can still be added within an int.
        return static_cast<int>(std::min(seconds, kLongestFilm)) * 1000;
    };
    int end = milliseconds(total) / (category == 0 ? 4 : 2) + kLoopLength;
    if (trial > 0)
        end = std::min(end, milliseconds(trial) - kBeforeTrialEnd);
    return end > 0 ? PreviewLoop{std::max(end - kLoopLength, 0), end} : PreviewLoop();
}

void CHoverPopAlbumBox::OnPosterMouseEnter()
{
    if (preview_.url.empty())
        return;
    if (GetTickCountInMS() - preview_info_ticks_ <= kPreviewAddressLife)
        owner_.PreviewDrama(poster_, preview_);
    else if (!request_.HasUsed())
        RequestPreviewInfo();
}
