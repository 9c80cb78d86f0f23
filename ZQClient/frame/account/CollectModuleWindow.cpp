#include "ZQClient/frame/account/CollectModuleWindow.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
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
    WhenEndMayBeNear(grid_.GetList(), [this] { LoadNextPage(); });
    WhenAnnounced(*this, EVENT_ID_FAVOURITE_CHANGED, [this] { Refresh(false, false); }); // beside a film
}

LRESULT CCollectModuleWindow::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    if (IsBuilt())
        grid_.ArrangeCards(LOWORD(lParam));
    return CServiceModuleWindow::OnSize(message, wParam, lParam, handled);
}

// ---- Loading

// False when some of those before this page have gone meanwhile: then it leaves out as many.
bool CCollectModuleWindow::Favourites::Add(const channel::CollectPageStruct& page)
{
    const bool have_gone = count > 0 && page.totalElements < total;
    total = std::min(total, page.totalElements);
    if (have_gone)
        return false;
    has_more = !page.endFlag && !page.content.empty();
    CPages::Add(page.content, [](const channel::CollectAlbumStruct& favourite) {
        return std::pair(favourite.contentId, favourite.type);
    });
    return true;
}

// After that only a further loss counts: a service may tell another total on each page.
void CCollectModuleWindow::StartAnew(int known_total)
{
    coming_ = {};
    coming_.total = known_total;
}

void CCollectModuleWindow::Refresh(bool with_loading_toast, bool with_result_toast)
{
    coming_ = {};
    CServiceModuleWindow::Refresh(with_loading_toast, with_result_toast);
}

void CCollectModuleWindow::Ask(const std::string& token, CPageLoad::Answer on_answer)
{
    RequestCollectData(token, coming_.count, std::move(on_answer));
}

bool CCollectModuleWindow::Fill(const std::string& answer)
{
    const auto page = ParseCollectFind(answer);
    if (!page)
        return false;
    if (!coming_.Add(*page))
        StartAnew(coming_.total);
    if (coming_.count == 0 || coming_.CountMissing(favourites_.entries.size(), grid_.GetList()) > 0)
        return load_.AskOn(), true;
    grid_.ArrangeCards(GetWindowPos().GetWidth());
    Clear();
    favourites_ = std::exchange(coming_, {});
    AddCards(0);
    return true;
}

// When it fails the cards stay, and whoever scrolls on asks again.
void CCollectModuleWindow::LoadNextPage()
{
    if (!favourites_.has_more || load_.IsRunning() || !grid_.IsNearItsEnd())
        return;
    const auto ask = [this](CPageLoad::Answer then) {
        RequestCollectData(GetViewerToken(), favourites_.count, std::move(then));
    };
    const auto show = [this](const channel::CollectPageStruct& page) {
        const std::size_t first = favourites_.entries.size();
        if (favourites_.Add(page))
            return AddCards(first);
        Refresh(false, false);
        StartAnew(favourites_.total);
    };
    load_.Start({.ask = ask, .show = WhatIsReadBy(ParseCollectFind, show), .fail = [this] { ShowFailureToast(); }});
}

void CCollectModuleWindow::AddCards(std::size_t first)
{
    for (std::size_t i = first; i < favourites_.entries.size(); ++i) {
        auto* card = grid_.Add<CCollectModuleAlbumBox>();
        card->SetCollectAlbumData(favourites_.entries[i]);
        card->SetEditMode(is_editing_);
        card->on_ticked = [this](bool is_ticked) {
            is_ticked ? owner_->OnCollectItemSelected() : owner_->OnCollectItemUnselected();
        };
    }
}

void CCollectModuleWindow::Clear()
{
    favourites_ = {};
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
    channel::CollectDeleteRequest request;
    for (const CCollectModuleAlbumBox* card : grid_.GetCards<CCollectModuleAlbumBox>(true))
        request.deleteFavorites.push_back(card->GetKey());
    if (request.deleteFavorites.empty() || !IsViewerSignedIn())
        return;
    owner_->SetDeleting(true);
    const auto on_answer = grid_.DeleteTicked(channel::collect_parser::CollectAddDelIsSuccess,
                                              [this](CModuleGrid::Deletion deletion) { OnDeletionEnded(deletion); });
    CDataCenter::GetInstance().RequestFavoritesDelete(GetViewerToken(), request, ToWeakCallback(on_answer));
}

void CCollectModuleWindow::OnDeletionEnded(CModuleGrid::Deletion deletion)
{
    owner_->SetDeleting(false);
    if (deletion == CModuleGrid::Deletion::ListReplaced)
        return Refresh(false, false);
    if (deletion == CModuleGrid::Deletion::Failed)
        return ShowFailureToast();
    owner_->ShowDelSuccessToast();
    ShowContent();
    if (favourites_.has_more) // the service's pages have shifted: the next one would leave some out
        Refresh(false, false);
}
