/*
 * Shows watched titles as cards in three forms: two hold a history record, the small one an album
 * and the share watched. For record cards, SetHistoryAlbumData stores the record, derives the
 * displayed album from it and lets the concrete card write its texts; the record stays at hand for
 * resuming and deleting. Their data is ignored until the skin is built. The personal centre's card
 * also fits poster and title to a given size, so new texts and new sizes both lead to FitTitle.
 */
#include "ZQClient/ui/cards/HistoryAlbumBoxes.h"

#include <algorithm>
#include <cmath>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Language.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/windows/DialogWindow.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"
#include "uikit/core/LangStrings.h"
#include "uikit/core/Ref.h"
#include "uikit/core/Window.h"
#include "utility/FileSystem.h"

namespace {

constexpr double kWideProportion = 0.5644; // height over width

// As a piece of a text id, in which brackets mark the ids.
std::wstring Literal(const std::wstring& text)
{
    std::wstring literal;
    // Each bracket is doubled: "a[1]" becomes "a[[1]]".
    for (const wchar_t character : text)
        literal.append(character == L'[' || character == L']' ? 2 : 1, character);
    return literal;
}

} // namespace

// ---- Wide cards

void CHistoryRecordBox::SetHistoryAlbumData(const channel::HistoryAlbumStruct& record)
{
    if (!IsBuilt())
        return;
    record_ = record;
    // Both members must be set before ShowTexts, which reads the album for the title and the
    // record for episode and percentage.
    album_ = channel::historyparser::MakeHistoryAlbum(record_);
    ShowTexts();
    SetExtraInfo({record.resourceStatus, record.resourceNum, album_.score, record.cornerInfoList, record.category});
}

std::string CHistoryRecordBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 450, 254);
}

std::wstring CHistoryRecordBox::GetPosterFolder() const
{
    return utility::fs::FileSystem::get_history_cache_dir();
}

std::wstring CHistoryRecordBox::GetPercentage() const
{
    // The fraction is cut off, not rounded: a share of 0.996 shows as 99%, and 100% needs the full
    // share.
    return std::to_wstring(static_cast<int>(channel::historyparser::WatchedShare(record_) * 100)) + L"%";
}

// ---- In the full window

bool CHistoryAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/HistoryAlbumUI.xml", {{L"poster", poster_},
                                               {L"default_poster_image", placeholder_, SkinPart::Optional},
                                               {L"title", title_},
                                               {L"desc", desc_}}))
        return false;
    AttachClick([this](ui::EventArgs*) { return OnPlayClicked(); });
    SetFixedWidth(kSize.cx);
    SetFixedHeight(kSize.cy);
    return true;
}

void CHistoryAlbumBox::ShowTexts()
{
    title_->SetText(album_.title + (ui::UiResources::IsChinese() ? L" 第" + std::to_wstring(record_.episodeNo) + L"集"
                                                                 : album_.episodeLabel));
    desc_->SetTextId(L"[STRID_WATCHED]" + GetPercentage());
}

bool CHistoryAlbumBox::OnPlayClicked()
{
    if (!ResumeOnClick(*this, record_))
        return false;
    // Listeners hear of it only when the click did resume the record.
    CEventBus::Instance().NotifyNumber(EVENT_ID_HISTORY_BOX_CHANGED, 0);
    return true;
}

// ---- In the personal centre

bool CHistoryModuleAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/HistoryModuleAlbumUI.xml", {{L"poster", poster_},
                                                     {L"default_poster_image", placeholder_, SkinPart::Optional},
                                                     {L"poster_gap", poster_gap_},
                                                     {L"title", title_box_},
                                                     {L"title_text_1", name_},
                                                     {L"title_text_2", episode_},
                                                     {L"desc_1", watched_},
                                                     {L"desc_2", desc_},
                                                     {L"btn_del_history", delete_},
                                                     {L"corner_container", corner_}}))
        return false;
    AttachClick([this](ui::EventArgs*) { return ResumeOnClick(*this, record_); });
    WhenClicked(*delete_, [this] { OnDeleteClicked(); });
    When(*poster_, ui::EventType::MouseEnter, [this] { ShowDeleteButton(true); });
    const auto on_leave = [this](ui::EventArgs* event) {
        // Going from the poster to the button or back keeps the button. Any other place hides it,
        // and so does a point where the sender itself is still found.
        const ui::Control* now_over = GetWindow()->FindControlAt(event->mouse_point);
        ShowDeleteButton(now_over != event->sender && (now_over == delete_ || now_over == poster_));
        return true;
    };
    poster_->AttachMouseLeave(on_leave);
    delete_->AttachMouseLeave(on_leave);
    // By keyboard it is there while the title or itself has the focus, which moves from one to the other.
    for (ui::Control* control : std::initializer_list<ui::Control*>{title_box_, delete_}) {
        When(*control, ui::EventType::SetFocus, [this] { ShowDeleteButton(true); });
        When(*control, ui::EventType::KillFocus, [this] {
            // When the focus is lost, its new owner may not be known yet. The check is therefore
            // posted to run afterwards; done at once, it could hide the button just as the focus
            // moves to it.
            nbase::PostTaskToThread(uthread::UI, ToWeakCallback([this] {
                                        if (!title_box_->IsFocused() && !delete_->IsFocused())
                                            ShowDeleteButton(false);
                                    }));
        });
    }
    EnableHotScale();
    return true;
}

void CHistoryModuleAlbumBox::AttachClick(const ui::EventCallback& callback)
{
    // The click goes to the poster and the title rather than the whole box, so pressing the delete
    // button does not resume the record. Both parts come from the skin, which must be built first.
    poster_->AttachClick(callback);
    title_box_->AttachClick(callback);
}

void CHistoryModuleAlbumBox::ShowTexts()
{
    name_->SetText(album_.title);
    title_box_->SetToolTipText(album_.title); // it may be cut, and a screen reader finds no other text on the button
    // Without a positive episode number, or in category 0, the episode stays empty and the name
    // gets nearly the whole width.
    const bool has_episodes = record_.episodeNo > 0 && record_.category != 0;
    episode_->SetText(has_episodes ? L"(" + lang::NameEpisode(record_.episodeNo) + L")" : L"");
    desc_->SetText(GetPercentage());
    // A card that is filled again may still show the button from its previous record; this brings
    // the corner back.
    ShowDeleteButton(false);
    // Last, because it measures the texts just set.
    FitTitle();
}

void CHistoryModuleAlbumBox::Clear()
{
    CHistoryRecordBox::Clear();
    if (!IsBuilt())
        return;
    name_->SetText({});
    episode_->SetText({});
}

void CHistoryModuleAlbumBox::SetItemSize(ui::CSize size)
{
    if (!IsBuilt())
        return;
    SetFixedWidth(size.cx);
    SetFixedHeight(size.cy);

    const bool is_large = size.cy > 160;
    const int title_height = is_large ? 22 : 18;
    const int desc_height = is_large ? 20 : 16;
    // The gap grows with the card: 8 at a height of 207, 6 at 170.
    const int gap = size.cy * 8 / 207;
    for (ui::Label* label : {name_, episode_})
        label->SetFont(is_large ? L"system_14" : L"system_12");
    for (ui::Button* line : {watched_, desc_}) {
        line->SetFont(is_large ? L"system_12" : L"system_10");
        line->SetFixedHeight(desc_height);
    }
    title_box_->SetFixedHeight(title_height);
    poster_gap_->SetFixedHeight(gap);
    // The fonts and the card's width have changed, and the title's widths depend on both.
    FitTitle();

    // What the texts leave is the most the poster may take. A card of 225 by 207 leaves 157 and
    // the poster needs 126, so it fills the width. At 225 by 170 only 122 are left, so the poster
    // shrinks to 216 by 122 and keeps its shape.
    const int rest = size.cy - title_height - desc_height - gap;
    const int full_height = static_cast<int>(size.cx * kWideProportion);
    poster_->SetFixedWidth(full_height <= rest ? ui::kStretch : static_cast<int>(rest / kWideProportion));
    poster_->SetFixedHeight(std::min(full_height, rest));
}

// The episode always shows whole; the name gives way.
void CHistoryModuleAlbumBox::FitTitle()
{
    const int width = GetFixedWidth();
    // No size has been given yet; SetItemSize comes back here once there is one.
    if (width < 1)
        return;
    const auto measure = [](ui::Label& label) {
        bool again = false;
        label.SetFixedWidth(ui::kAuto); // or its width of before would limit it
        return label.EstimateText({}, again).cx;
    };
    const int episode = measure(*episode_);
    episode_->SetFixedWidth(episode);
    // One pixel is kept free. In a width of 200 with an episode of 40, a name of 180 is cut to
    // 159. If the episode alone is too wide, the name gets 0 instead of a negative width.
    name_->SetFixedWidth(std::max(std::min(measure(*name_), width - episode - 1), 0));
}

void CHistoryModuleAlbumBox::ShowDeleteButton(bool show)
{
    // Button and corner are never visible together.
    delete_->SetVisible(show);
    corner_->SetVisible(!show);
}

// A newer list may replace the card meanwhile.
void CHistoryModuleAlbumBox::OnDeleteClicked()
{
    // The question mixes text ids in brackets with the title, so brackets in the title must be
    // doubled or they would be read as ids.
    const Question question{L"[STRID_DELETE_HISTORY_TIP_FORE]" + Literal(album_.title) +
                                L"[STRID_DELETE_HISTORY_TIP_BACK]",
                            L"STRID_DELETE_HISTORY_TIP2", L"STRID_CONFIRM", L"STRID_CANCEL"};
    // The record is copied, so the deletion concerns the one that was asked about even if the card
    // is filled again or gone. The card is held by a reference that is tested before each use.
    Confirm(nullptr, question, [record = record_, card = ui::Ref(this)] {
        if (card)
            card->ShowLeaving(true);
        history::Delete(record, [card](const wchar_t* failure) {
            if (card)
                card->ShowLeaving(false);
            // A null failure means success: the card is told that the deletion is over, and no
            // toast appears.
            if (CMainInterface* main = failure ? GetMainInterface() : nullptr)
                CToastWindow::Show(main->GetHWND(), failure);
        });
    });
}

// ---- Small

bool CHSmallAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/HSmallAlbumUI.xml", {{L"poster", poster_},
                                              {L"default_poster_image", placeholder_, SkinPart::Optional},
                                              {L"title", title_},
                                              {L"desc", desc_},
                                              {L"progress_box", progress_box_},
                                              {L"progress", progress_}}))
        return false;
    load_only_in_window_ = false;
    BindPlayClick();
    SetFixedWidth(kSize.cx);
    SetFixedHeight(kSize.cy);
    return true;
}

void CHSmallAlbumBox::AttachClick(const ui::EventCallback& callback)
{
    CAlbumBox::AttachClick(callback);
    // The second line is clickable too. It is null until the skin has been built.
    if (desc_)
        desc_->AttachClick(callback);
}

std::string CHSmallAlbumBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 252, 144);
}

void CHSmallAlbumBox::SetHistoryData(const channel::AlbumStruct& album, const std::wstring& text_id, double watched)
{
    if (!IsBuilt())
        return;
    album_ = album;
    album_.sourceRecord = nullptr;             // the caller's
    std::wstring episode = album.episodeLabel; // goes to the next line as a whole
    if (!episode.empty())
        std::replace(episode.begin() + 1, episode.end(), L' ', L'\u00A0');
    // An episode label leaves less room for the name. With one, a title of 20 characters keeps 13
    // and gets dots, while a title of exactly 13 stays whole.
    const std::size_t most = episode.empty() ? 16 : 13;
    title_->SetText((album.title.size() > most ? album.title.substr(0, most) + L"..." : album.title) + episode);
    // Either the subtitle or the text id fills the line. The other is emptied, so nothing remains
    // from an earlier use of the card.
    desc_->SetText(text_id.empty() ? album.subTitle : L"");
    desc_->SetTextId(text_id);
    // A negative share, such as kNoProgress, hides the bar, while 0 shows an empty one.
    progress_box_->SetVisible(watched >= 0);
    // The share is limited to 0 to 1, so the bar cannot outgrow the poster: 0.25 of a width of 126
    // gives 32.
    progress_->SetFixedWidth(static_cast<int>(std::lround(poster_->GetFixedWidth() * std::clamp(watched, 0.0, 1.0))));
    SetExtraInfo({.score = album.score, .cornerInfoList = album.cornerInfoList, .category = album.category});
}

void CHSmallAlbumBox::SetSingleLine()
{
    if (!IsBuilt())
        return;
    // Goes back to the uncut title and the label with its ordinary spaces, both from album_.
    // SetHistoryData must therefore come first, and calling it again would bring back the cut
    // text.
    title_->SetText(album_.title + album_.episodeLabel);
    title_->SetSingleLine(true);
}
