#include "ZQClient/frame/notices/NewsWindow.h"

#include "ZQClient/core/Constants.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/PlayRecord.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/CardActions.h"
#include "ZQClient/ui/vip/OpenPurchase.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/controls/Button.h"
#include "utility/Client.h"
#include "utility/String.h"
#include "utility/System.h"

namespace {

// As usage events call them.
constexpr char kHomePage[] = "首页";
constexpr char kHomeNews[] = "首页大弹窗";

ui::CSize SizeOver(int height_below)
{
    if (height_below >= 951)
        return {504, 672};
    return height_below >= 721 ? ui::CSize(420, 560) : ui::CSize(294, 392);
}

} // namespace

CNewsWindow::CNewsWindow(std::wstring picture, env::news::NewsItem item)
    : picture_(std::move(picture)), item_(std::move(item)), jump_(KindOfJump(item_.url))
{
}

CNewsWindow::Jump CNewsWindow::KindOfJump(const std::string& link)
{
    for (const auto& [prefix, jump] : {std::pair{kJumpOuterPrefix, Jump::Outside},
                                       {kJumpVipCharge, Jump::VipCharge},
                                       {kJumpInnerDrama, Jump::Drama},
                                       {kJumpInnerMovie, Jump::Movie}})
        if (link.starts_with(prefix))
            return jump;
    return Jump::None;
}

void CNewsWindow::InitWindow()
{
    ui::Button* image = nullptr;
    if (!FindParts(GetRoot(), {{L"image", image}}))
        return;
    image->SetBkImage(picture_);
    if (jump_ == Jump::None)
        image->SetCursorType(ui::CursorType::Arrow);
    else
        WhenClicked(*image, [this] { OnImageClicked(); });
}

void CNewsWindow::OnOpened()
{
    PingbackContentExposureEvent event;
    event.contentName = kHomeNews;
    event.contentId = std::to_string(item_.id);
    event.exposurePage = kHomePage;
    pingback::SendContentExposure(event);
}

void CNewsWindow::Place(const ui::UiRect& below)
{
    const ui::CSize size = SizeOver(below.GetHeight());
    SetInitSize(size.cx, size.cy);
    CDialogWindow::Place(below);
}

void CNewsWindow::OnImageClicked()
{
    if (jump_ == Jump::Outside) {
        if (utility::system::OpenLink(item_.url.substr(kJumpOuterPrefix.size())))
            ReportClickAndEnd();
        return;
    }
    CLoginInterface* login = GetLoginInterface();
    if (!login)
        return;
    if (!login->IsLoggedIn())
        login->Login(GetHWND(), nullptr); // the picture waits for another click
    else if (jump_ == Jump::VipCharge)
        JumpToVipCharge();
    else
        JumpToAlbum();
}

void CNewsWindow::JumpToVipCharge()
{
    CMainInterface* main = GetMainInterface();
    if (!main)
        return;
    main->BeginPopupBlock(); // the purchase window comes next
    ReportClickAndEnd();
    PingbackModularClickEvent event;
    event.buttonName = "VEMO VIP";
    event.sourcePage = kHomePage;
    event.sourceChannel = kHomeNews;
    OpenPurchase(event);
}

void CNewsWindow::JumpToAlbum()
{
    const std::string id = utility::string::parse_url_params(item_.url)["id"];
    CPlayerInterface* player = NeedPlayer();
    if (id.empty() || !player)
        return;
    ReportClickAndEnd();
    const PlaySourceInfo source{.page = kHomePage, .channel = kHomeNews};
    if (jump_ == Jump::Movie)
        player->Play(id, 0, utility::uuid::GenerateGUID(), source, 0);
    else
        StartFromHistory(source, id, 1);
}

void CNewsWindow::ReportClickAndEnd()
{
    PingbackContentClickEvent event;
    event.contentName = kHomeNews;
    event.contentId = std::to_string(item_.id);
    event.sourcePage = kHomePage;
    pingback::SendContentClick(event);
    End(Accepted);
}
