#include "ZQClient/frame/account/ModuleGrid.h"

#include "ZQClient/frame/browse/CardGrid.h"

namespace {

constexpr CardColumns kColumns[] = {{1776, 7}, {1456, 6}, {1136, 5}, {0, 4}};
constexpr int kGap = 16;

} // namespace

bool CModuleGrid::Bind(ui::Box* skin, const wchar_t* list, const wchar_t* tiles)
{
    return FindParts(skin, {{list, list_}, {tiles, tiles_}});
}

void CModuleGrid::Adopt(CModuleAlbumBox* card)
{
    card->SetSourcePage("个人主页");
    card->SetSourceChannel(page_name_);
    card->SetSourceLocation(tiles_->GetCount());
    tiles_->Add(card);
    if (card_size_.cx > 0)
        card->SetItemSize(card_size_);
}

void CModuleGrid::Clear()
{
    these_cards_.Cancel();
    tiles_->RemoveAll();
}

void CModuleGrid::ArrangeCards(int width)
{
    const int columns = CountColumns(kColumns, width);
    const ui::CSize size = FitCard(width - spare_, columns, kGap, ratio_);
    if (size.cx == 0)
        return;
    place_.Remember(*list_);
    card_size_ = size;
    tiles_->SetAttribute(L"columns", std::to_wstring(columns));
    for (ui::Control* card : tiles_->GetItems())
        static_cast<CModuleAlbumBox*>(card)->SetItemSize(size);
    place_.Restore(*list_);
}

bool CModuleGrid::IsNearItsEnd() const
{
    return list_->GetScrollPos().cy >= list_->GetScrollRange().cy - card_size_.cy;
}

void CModuleGrid::SetEditMode(bool on)
{
    for (CTickAlbumBox* card : GetCards())
        card->SetEditMode(on);
}

int CModuleGrid::SelectAll()
{
    for (CTickAlbumBox* card : GetCards())
        card->Tick();
    return tiles_->GetCount();
}

std::function<void(const std::string&)> CModuleGrid::DeleteTicked(bool (*has_agreed)(const std::string&),
                                                                  std::function<void(Deletion)> on_end)
{
    const std::vector<CTickAlbumBox*> cards = GetCards(true);
    for (CTickAlbumBox* card : cards)
        card->ShowLeaving(true);
    return [=, this, shown = these_cards_.GetWeakFlag()](const std::string& answer) {
        if (shown.expired())
            return on_end(Deletion::ListReplaced);
        const bool ok = has_agreed(answer);
        for (CTickAlbumBox* card : cards)
            if (!ok || !tiles_->Remove(card))
                card->ShowLeaving(false);
        on_end(ok ? Deletion::Done : Deletion::Failed);
    };
}
