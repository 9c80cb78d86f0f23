/*
 * Builds a titled row of cards and ties paging, poster loading and exposure reports to layout,
 * painting and scrolling. Derived rows put cards into strip_ and the matching albums into
 * section_; reports read both by the same index, so their order must agree. LoadVisibleImages
 * fetches the posters that fit and reports on its first call after a filling, and Clear readies
 * the row for other content. The button for more opens a window for the whole section and stays
 * unfolded until the callback handed along runs.
 */
#include "ZQClient/ui/cards/HCardBox.h"

#include <utility>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/AlbumBox.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/core/Window.h"
#include "utility/String.h"

bool CHCardBox::CustomInit()
{
    ui::Button* left = nullptr;
    ui::Button* right = nullptr;
    ui::ButtonBox* more = nullptr;
    if (!BuildSkin(L"ctx/HCardUI.xml", {{L"card_title", card_title_},
                                        {L"card_container", strip_},
                                        {L"left_slide_btn", left},
                                        {L"right_slide_btn", right},
                                        {L"more_album_box", more},
                                        {L"more_album_box_txt", more_text_},
                                        {L"more_album_box_arrow", more_arrow_},
                                        {L"refresh_btn", refresh_btn_},
                                        {L"title_box", title_box_}}))
        return false;
    pages_.Attach(strip_, left, right, [this] { LoadShownPosters(); });
    more_text_->SetAttribute(L"fadeinoutxfromleft", L"true");
    When(*more, ui::EventType::MouseEnter, ToWeakCallback([this] { ShowMoreText(true); }));
    // While the window with the rest of the section is open, is_more_open_ keeps the text unfolded
    // even when the mouse leaves.
    When(*more, ui::EventType::MouseLeave, ToWeakCallback([this] { ShowMoreText(is_more_open_); }));
    more->AttachClick(ToWeakCallback([this](ui::EventArgs*) { return OnMoreClick(); }));
    more->GetUIAProvider()->SetLabelledBy(*card_title_);
    SetFixedHeight(398);
    return true;
}

void CHCardBox::SetPos(ui::UiRect rect)
{
    CCustomBaseBox::SetPos(rect);
    // How much fits depends on the new width, so the paging is updated only after the base has
    // placed the row.
    pages_.Update();
}

void CHCardBox::Paint(ui::IRenderContext& context, const ui::UiRect& update)
{
    CCustomBaseBox::Paint(context, update);
    if (!is_exposure_reported_)
        ReportExposure();
}

void CHCardBox::ResetContent()
{
    if (strip_)
        strip_->RemoveAll();
    pages_.Reset();
}

void CHCardBox::Clear()
{
    CCustomBaseBox::Clear();
    if (!card_title_ || !strip_)
        return;
    card_title_->SetText({});
    ResetContent();
    // The next LoadVisibleImages that finds cards will report again, because the content is going
    // to be different.
    is_unseen_ = true;
}

// ---- What is in view

void CHCardBox::LoadVisibleImages()
{
    if (!strip_ || strip_->GetCount() == 0)
        return;
    LoadShownPosters();
    // The flag is taken and lowered in one step, so scrolling the same content into view again
    // sends nothing from here.
    if (std::exchange(is_unseen_, false))
        ReportExposure();
}

void CHCardBox::LoadShownPosters()
{
    if (!strip_)
        return;
    int room = pages_.CountFitting() + 1; // the next one is seen in part
    // The count is lowered last in the condition, so only visible cards use up room. If five fit,
    // the first six visible cards load, however many hidden ones lie between them.
    for (ui::Control* item : strip_->GetItems())
        if (auto* card = dynamic_cast<CAlbumBox*>(item); card && card->IsOwnVisible() && room-- > 0)
            card->HandlePosterImage();
}

void CHCardBox::ReportExposure()
{
    if (!strip_ || !GetWindow())
        return;
    // Set only once there is a strip and a window; until then Paint tries again.
    is_exposure_reported_ = true;
    const int window_width = GetWindow()->GetWindowPos(true).GetWidth();
    const PlaySourceInfo source = GetSource();
    const auto& albums = section_.recommendContentVOList;
    std::vector<PingbackContentExposureEvent> events;
    int location = 0;
    // Refreshing hides cards without moving them, so card i still belongs to album i. Both lengths
    // are checked because the strip and the list may differ.
    for (std::size_t i = 0; i < albums.size() && i < strip_->GetItems().size(); ++i) {
        const ui::Control& card = *strip_->GetItemAt(i);
        // A card counts as seen when any part of its width lies inside the window.
        if (!card.IsVisible() || card.GetPos().left >= window_width || card.GetPos().right <= 0)
            continue;
        // Places are counted over the seen cards, not the list. A seen card without an id takes a
        // place but is not reported: after it, the next one is at 2.
        ++location;
        const channel::AlbumStruct& album = albums[i];
        if (album.id == 0)
            continue;
        PingbackContentExposureEvent event;
        event.contentName = utility::string::ws2s(album.title);
        event.contentId = std::to_string(album.id);
        event.contentType = pingback::CategoryName(album.category);
        event.exposurePage = "首页";
        event.exposureChannel = pingback::JoinSource(source.channelPrefix, source.channel);
        event.exposureSection = pingback::JoinSource(event.contentId, utility::string::ws2s(section_.cnName));
        event.exposureLocation = std::to_string(location);
        events.push_back(event);
    }
    if (!events.empty())
        pingback::SendContentExposureList(events);
}

// ---- The rest of the section

void CHCardBox::ShowMoreText(bool show)
{
    // Text and arrow take turns. Rows that build a skin of their own leave both null, and bind
    // none of the handlers that lead here.
    more_text_->SetFadeVisible(show);
    more_arrow_->SetFadeVisible(!show);
}

bool CHCardBox::OnMoreClick()
{
    CMainInterface* main = GetMainInterface();
    if (!main)
        return false;
    // Raised before the window opens, so that a mouse leaving the button meanwhile does not fold
    // the text.
    is_more_open_ = true;
    ShowMoreText(true);

    // This box is never shown; it only carries the row's source fields, with the section filled
    // in.
    CCustomBaseBox context;
    context.CopyContext(*this);
    context.SetSourceSectionPrefix(std::to_string(section_.homeSectionId));
    context.SetSourceSection(utility::string::ws2s(section_.cnName));
    main->ShowChannelMoreAlbumWnd(section_, context, ToWeakCallback([this] {
                                      is_more_open_ = false;
                                      ShowMoreText(false);
                                  }));
    return true;
}
