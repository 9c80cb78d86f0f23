#include "ZQClient/frame/shell/MainFrameTopBar.h"

#include <stdexcept>

#include "ZQClient/data/http/ServerConfig.h"
#include "ZQClient/data/search/SearchStruct.h"
#include "utility/System.h"

namespace {

constexpr int kPersonalPageId = 100000002;
constexpr int kDownloadedModule = 2;

} // namespace

// ---- Start

bool CMainFrameTopBar::InitControls()
{
    using ui::EventType;
    if (!CMainFrameChannel::InitControls())
        return false;
    if (!Find(main_setting_btn_, L"main_setting_btn") || !Find(main_download_btn_, L"main_download_btn") ||
        !Find(download_app_btn_, L"download_app_btn"))
        throw std::runtime_error("main client init failed.");

    for (ui::Control* button : {main_history_btn_, main_download_btn_, download_app_btn_, main_language_btn_})
        AttachNetGate(button, EventType::Click);

    main_history_btn_->AttachClick([this](ui::EventArgs*) {
        ShowChannelPage(kPersonalPageId);
        if (IsLoggedIn())
            RefreshUserInfo(false, 10000);
        return true;
    });
    main_feedback_btn_->AttachClick([this](ui::EventArgs*) { return OpenFeedBackWebPage(), true; });
    main_setting_btn_->AttachClick([this](ui::EventArgs*) { return ShowSettingWindow(true), true; });
    main_download_btn_->AttachClick(
        [this](ui::EventArgs*) { return ShowPersonalCenterModule(kDownloadedModule), true; });
    download_app_btn_->AttachClick(
        [](ui::EventArgs*) { return utility::system::OpenLink(GetServerConfig().web_address + "/download"), true; });
    return true;
}

// ---- Windows over the main window

bool CMainFrameTopBar::ShowHistoryFullWindow()
{
    return IsNotThereYet("ShowHistoryFullWindow");
}

bool CMainFrameTopBar::ShowSettingWindow(bool)
{
    return IsNotThereYet("ShowSettingWindow");
}

bool CMainFrameTopBar::ShowPersonalCenterModule(int)
{
    return IsNotThereYet("ShowPersonalCenterModule");
}

void CMainFrameTopBar::ShowHistoryTip()
{
    IsNotThereYet("ShowHistoryTip");
}

// ---- Pages

bool CMainFrameTopBar::RefreshCurrentTopBarPage()
{
    return true;
}

void CMainFrameTopBar::RefreshAllTopBarPages(bool) {}

bool CMainFrameTopBar::ShowSearchPage()
{
    return IsNotThereYet("ShowSearchPage");
}

bool CMainFrameTopBar::ShowPersonalCenterPage()
{
    return IsNotThereYet("ShowPersonalCenterPage");
}

// ---- Search

void CMainFrameTopBar::Search(const std::wstring&, int, bool)
{
    IsNotThereYet("Search");
}

void CMainFrameTopBar::SearchWithKeyword(const std::wstring&)
{
    IsNotThereYet("SearchWithKeyword");
}

void CMainFrameTopBar::ClearSearchText() {}

const std::vector<search::HotSearchItem>& CMainFrameTopBar::GetHotSearchList()
{
    return GetHotSearchClassifyList({});
}

const std::vector<search::HotSearchItem>& CMainFrameTopBar::GetHotSearchClassifyList(const std::string&)
{
    static const std::vector<search::HotSearchItem> nothing;
    return nothing;
}

void CMainFrameTopBar::ShowSearchAlbumEpisodesListWnd(const search::SearchResultItem&, CCustomBaseBox*)
{
    IsNotThereYet("ShowSearchAlbumEpisodesListWnd");
}
