#include "ZQClient/frame/browse/ChannelMoreAlbumWindow.h"

#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/frame/browse/CardGrid.h"
#include "ZQClient/ui/cards/AlbumBox.h"
#include "ZQClient/ui/windows/Skin.h"

namespace {

constexpr CardColumns kColumns[] = {{1920, 5}, {1280, 4}, {0, 3}};
constexpr double kShareOfWidth = 0.55; // of the covered window
constexpr int kGap = 24;
constexpr int kAround = 40;
constexpr int kRankStrip = 30; // what the card takes off its poster for it

} // namespace

void CChannelMoreAlbumWindow::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"title", title_}, {L"scrollbox", scrollbox_}, {L"client", client_}}))
        return;
    WhenClicked(GetRoot(), L"wnd_close", [this] { OnCloseBtnClicked(); });
    When(*scrollbox_, ui::EventType::ScrollChange, [this] { OnScrollChange(); });
}

bool CChannelMoreAlbumWindow::OnCloseBtnClicked()
{
    if (const auto on_close = on_close_)
        on_close();
    return true;
}

LRESULT CChannelMoreAlbumWindow::OnKeyDown(UINT, WPARAM key, LPARAM, bool& handled)
{
    handled = key == VK_ESCAPE;
    if (handled)
        OnCloseBtnClicked();
    return 0;
}

LRESULT CChannelMoreAlbumWindow::OnCloseRequest(UINT, WPARAM, LPARAM, bool&)
{
    OnCloseBtnClicked();
    return 0;
}

bool CChannelMoreAlbumWindow::OnScrollChange()
{
    for (ui::Control* item : client_->GetItems())
        if (auto* card = dynamic_cast<CAlbumBox*>(item))
            card->HandlePosterImage();
    return true;
}

void CChannelMoreAlbumWindow::FillAlbums(const channel::HomeSectionStruct& section, const CCustomBaseBox& row,
                                         std::function<void()> on_close)
{
    if (!title_ || !client_)
        return;
    on_close_ = std::move(on_close);
    client_->RemoveAll();
    scrollbox_->SetScrollPosY(0);
    title_->SetText(section.homeSectionName);
    for (int index = 0; const channel::AlbumStruct& album : section.recommendContentVOList) {
        auto* card = new CAlbumBox;
        client_->Add(card);
        card->SetAlbumData(album);
        card->ShowRankInfo(card->HasRankInfo());
        card->SetVerAlignType(ui::VerAlign::Top);
        card->CopyContext(row);
        card->SetSourceLocation(index++);
    }
}

void CChannelMoreAlbumWindow::FitCards(int covered_width)
{
    if (!client_)
        return;
    const int columns = CountColumns(kColumns, covered_width);
    const int room = static_cast<int>(covered_width * kShareOfWidth) - kAround;
    const ui::CSize size = FitCard(room, columns, kGap, kPosterRatio);
    client_->SetAttribute(L"columns", std::to_wstring(columns));
    for (ui::Control* item : client_->GetItems())
        if (auto* card = dynamic_cast<CAlbumBox*>(item))
            card->SetItemSize({size.cx, size.cy + (card->HasRankInfo() ? kRankStrip : 0)});
}
