#include "ZQClient/frame/account/CollectModuleWindow.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/cards/CollectModuleAlbumBox.h"
#include "ZQClient/ui/windows/Skin.h"

using channel::collect_parser::ParseCollectFind;

namespace {

void RequestCollectData(const std::string& token, int page, CPageLoad::Answer on_answer)
{
    CDataCenter::GetInstance().RequestFavoritesFindNew(token, {.page = page, .size = 60}, std::move(on_answer));
}

} // namespace

void CCollectModuleWindow::InitWindow()
{
    if (!grid_.Bind(GetRoot(), L"client", L"collect_card_container") || !InitModule())
        return;
    When(grid_.GetList(), ui::EventType::ScrollChange, [this] {
        if (has_more_ && !load_.IsRunning() && grid_.IsNearItsEnd())
            LoadNextPage();
    });
    WhenAnnounced(*this, EVENT_ID_FAVOURITE_CHANGED, [this] { Refresh(false, false); }); // beside a film
}

LRESULT CCollectModuleWindow::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    if (IsBuilt())
        grid_.ArrangeCards(LOWORD(lParam));
    return CServiceModuleWindow::OnSize(message, wParam, lParam, handled);
}

// ---- Loading

void CCollectModuleWindow::Ask(const std::string& token, CPageLoad::Answer on_answer)
{
    RequestCollectData(token, 0, std::move(on_answer));
}

bool CCollectModuleWindow::Fill(const std::string& answer)
{
    const auto page = ParseCollectFind(answer);
    if (!page)
        return false;
    grid_.ArrangeCards(GetWindowPos().GetWidth());
    Clear();
    AddPage(*page);
    return true;
}

// When it fails the cards stay, and the next scrolling asks again.
void CCollectModuleWindow::LoadNextPage()
{
    const auto ask = [this](CPageLoad::Answer then) {
        RequestCollectData(GetLoginInterface()->GetToken(), next_page_, std::move(then));
    };
    load_.Start({.ask = ask,
                 .show = WhatIsReadBy(ParseCollectFind, [this](const auto& page) { AddPage(page); }),
                 .fail = [this] { ShowFailureToast(); }});
}

void CCollectModuleWindow::AddPage(const channel::CollectPageStruct& page)
{
    ++next_page_;
    has_more_ = !page.endFlag;
    for (const channel::CollectAlbumStruct& favourite : page.content) {
        auto* card = grid_.Add<CCollectModuleAlbumBox>();
        card->SetCollectAlbumData(favourite);
        card->SetEditMode(is_editing_);
        card->on_ticked = [this](bool is_ticked) {
            is_ticked ? owner_->OnCollectItemSelected() : owner_->OnCollectItemUnselected();
        };
    }
}

void CCollectModuleWindow::Clear()
{
    these_cards_.Cancel();
    has_more_ = false;
    next_page_ = 0;
    grid_.Clear();
}

void CCollectModuleWindow::ShowContent()
{
    ShowPage(IsEmpty() ? L"empty_box" : L"client");
    if (platform::IsWindowVisible(GetHWND()))
        owner_->EnableEdit(!IsEmpty());
}

// ---- Editing

void CCollectModuleWindow::SetEditMode(bool on)
{
    is_editing_ = on;
    if (IsBuilt())
        grid_.SetEditMode(on);
}

void CCollectModuleWindow::DeleteSelected()
{
    const auto cards = grid_.GetCards<CCollectModuleAlbumBox>(true);
    if (cards.empty() || !GetLoginInterface()->IsLoggedIn())
        return;
    channel::CollectDeleteRequest request;
    for (CCollectModuleAlbumBox* card : cards) {
        request.deleteFavorites.push_back(card->GetKey());
        card->ShowLeaving(true);
    }
    owner_->SetDeleting(true);
    CDataCenter::GetInstance().RequestFavoritesDelete(
        GetLoginInterface()->GetToken(), request,
        ToWeakCallback([this, cards, shown = these_cards_.GetWeakFlag()](const std::string& answer) {
            owner_->SetDeleting(false);
            if (shown.expired()) // by a list that may be from before
                return Refresh(false, false);
            OnDeleteResponse(answer, cards);
        }));
}

void CCollectModuleWindow::OnDeleteResponse(const std::string& answer,
                                            const std::vector<CCollectModuleAlbumBox*>& cards)
{
    const bool ok = channel::collect_parser::CollectAddDelIsSuccess(answer);
    for (CCollectModuleAlbumBox* card : cards)
        ok ? grid_.Remove(card) : card->ShowLeaving(false);
    if (!ok)
        return ShowFailureToast();
    owner_->ShowDelSuccessToast();
    ShowContent();
    if (has_more_) // the service's pages have shifted: the next one would leave some out
        Refresh(false, false);
}
