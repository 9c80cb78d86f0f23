#include "ZQClient/frame/browse/ChannelMoreAlbumWindow.h"

#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/frame/browse/CardGrid.h"
#include "ZQClient/ui/cards/AlbumBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

namespace {

constexpr CardColumns kMoreColumns[] = {{1920, 5}, {1280, 4}, {0, 3}};
constexpr double kShareOfWidth = 0.55; // of the main window
constexpr double kShareOfHeight = 0.9;
constexpr int kMoreGap = 24;
constexpr int kAround = 40;
constexpr int kRankStrip = 30; // what the card takes off its poster for it

} // namespace

void CChannelMoreAlbumWindow::InitWindow()
{
    ui::VScrollableBox* list = nullptr;
    if (FindParts(GetRoot(), {{L"title", title_}, {L"scrollbox", list}, {L"client", client_}}))
        When(*list, ui::EventType::ScrollChange, [this] { OnScrollChange(); });
}

void CChannelMoreAlbumWindow::OnScrollChange()
{
    for (ui::Control* item : client_->GetItems())
        if (auto* card = dynamic_cast<CAlbumBox*>(item))
            card->HandlePosterImage();
}

void CChannelMoreAlbumWindow::FillAlbums(const channel::HomeSectionStruct& section, const CCustomBaseBox& row)
{
    if (!client_)
        return;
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
    Place({});
}

// By the size of the main window, also over a dialog, which has no room for so many.
void CChannelMoreAlbumWindow::Place(const ui::UiRect&)
{
    const ui::UiRect main = GetContentRect(GetFamilyHead(GetHWND()));
    const int width = static_cast<int>(main.GetWidth() * kShareOfWidth);
    const int height = static_cast<int>(main.GetHeight() * kShareOfHeight);
    FitCards(main.GetWidth());
    platform::SetWindowPos(GetHWND(), nullptr, main.GetCenter().x - width / 2, main.bottom - height, width, height,
                           SWP_NOZORDER | SWP_NOACTIVATE);
}

void CChannelMoreAlbumWindow::FitCards(int main_width)
{
    if (!client_)
        return;
    const int columns = CountColumns(kMoreColumns, main_width);
    const int room = static_cast<int>(main_width * kShareOfWidth) - kAround;
    const ui::CSize size = FitCard(room, columns, kMoreGap, kPosterRatio);
    client_->SetAttribute(L"columns", std::to_wstring(columns));
    for (ui::Control* item : client_->GetItems())
        if (auto* card = dynamic_cast<CAlbumBox*>(item))
            card->SetItemSize({size.cx, size.cy + (card->HasRankInfo() ? kRankStrip : 0)});
}
