#include "ZQClient/frame/account/CollectModuleWindow.h"

#include <algorithm>
#include <utility>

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

std::pair<std::string, int> KeyOf(const channel::CollectAlbumStruct& favourite)
{
    return {favourite.contentId, favourite.type};
}

} // namespace

void CCollectModuleWindow::InitWindow()
{
    const auto fill = [this](CCollectModuleAlbumBox& card, std::size_t index) {
        card.SetCollectAlbumData(favourites_.entries[index]);
    };
    if (!grid_.Bind<CCollectModuleAlbumBox>(GetRoot(), L"client", L"collect_card_container", fill) || !InitModule())
        return;
    grid_.on_ticked = [this](int count) { owner_->SetDeleteCount(count); };
    WhenEndMayBeNear(grid_.GetList(), [this] { LoadNextPage(); });
    WhenAnnounced(*this, EVENT_ID_FAVOURITE_CHANGED, [this] { Refresh(false, false); }); // beside a film
}

LRESULT CCollectModuleWindow::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    if (IsBuilt())
        grid_.ArrangeCards(LOWORD(lParam));
    return CServiceModuleWindow::OnSize(message, wParam, lParam, handled);
}

// ---- What the service has

// False when some of those before this page have gone meanwhile: then it leaves out as many.
bool CCollectModuleWindow::Favourites::Add(const channel::CollectPageStruct& page)
{
    if (count == 0)
        page_size = std::max<std::size_t>(page.content.size(), 1);
    else if (page.totalElements < total)
        return false;
    total = std::min(total, page.totalElements);
    has_more = !page.endFlag && !page.content.empty();
    CPages::Add(page.content, KeyOf);
    return true;
}

// Behind what has come lies what was there. When all that is as many more or fewer as the service says, nothing else
// has changed, and need not be asked for again.
bool CCollectModuleWindow::Favourites::GoOnWith(const Favourites& known)
{
    if (entries.empty())
        return false;
    const auto last = std::ranges::find(known.entries, KeyOf(entries.back()), KeyOf);
    if (last == known.entries.end())
        return false;
    Favourites all = *this;
    all.CPages::Add({last + 1, known.entries.end()}, KeyOf);
    if (total - known.total != static_cast<int>(all.entries.size()) - static_cast<int>(known.entries.size()))
        return false;
    entries = std::move(all.entries);
    has_more = has_more && known.has_more;
    FindNextPage();
    return true;
}

// Those that came and went have moved the pages.
void CCollectModuleWindow::Favourites::FindNextPage()
{
    count = static_cast<int>(entries.size() / page_size);
}

// ---- Loading

// After that only a further loss counts: a service may tell another total on each page.
void CCollectModuleWindow::StartAnew(int known_total)
{
    coming_ = {};
    coming_.total = known_total;
}

// Who asks for news gets the first page, and all others anew when they scroll there.
void CCollectModuleWindow::Refresh(bool with_loading_toast, bool with_result_toast)
{
    coming_ = {};
    wants_news_ = with_result_toast;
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
        return StartAnew(page->totalElements), load_.AskOn(), true;
    if (!wants_news_ && !coming_.GoOnWith(favourites_) &&
        coming_.CountMissing(favourites_.entries.size(), grid_.GetList()) > 0)
        return load_.AskOn(), true;
    grid_.ArrangeCards(GetWindowPos().GetWidth());
    if (wants_news_)
        grid_.GetList().SetScrollPosY(0);
    const Favourites before = std::exchange(favourites_, std::exchange(coming_, {}));
    grid_.ShowChange(before.entries, favourites_.entries);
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
        const std::size_t before = favourites_.entries.size();
        if (favourites_.Add(page))
            return grid_.SetCount(favourites_.entries.size(), before);
        Refresh(false, false);
        StartAnew(page.totalElements);
    };
    load_.Start({.ask = ask, .show = WhatIsReadBy(ParseCollectFind, show), .fail = [this] { ShowFailureToast(); }});
}

void CCollectModuleWindow::Clear()
{
    favourites_ = {};
    grid_.SetCount(0, 0);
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
    if (IsBuilt())
        grid_.SetEditMode(on);
}

void CCollectModuleWindow::DeleteSelected()
{
    channel::CollectDeleteRequest request;
    for (const channel::CollectAlbumStruct& favourite : grid_.GetTicked(favourites_.entries))
        request.deleteFavorites.push_back({favourite.contentId, favourite.type});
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
    favourites_.total -= static_cast<int>(grid_.RemoveLeaving(favourites_.entries));
    favourites_.FindNextPage();
    owner_->ShowDelSuccessToast();
    ShowContent();
    // A page that is on its way would come without those that have moved up to the one before.
    if (favourites_.has_more && (IsEmpty() || load_.IsRunning()))
        Refresh(false, false);
}
