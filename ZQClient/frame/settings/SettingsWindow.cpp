/*
 * Binds the controls of the settings sheet to automatic start, language, content shields, caches,
 * version and outside pages. InitWindow finds the controls and attaches the handlers; Refresh
 * fills in what may have changed and needs an opened window. Work on the cache files goes to the
 * file thread and comes back through weak callbacks, so an answer that arrives after the window
 * has gone is dropped. The result of closing tells the opener whether the shields have changed.
 */
#include "ZQClient/frame/settings/SettingsWindow.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/VersionText.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/WebPages.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/settings/AutoStart.h"
#include "ZQClient/frame/settings/Caches.h"
#include "ZQClient/frame/settings/LanguageTipWindow.h"
#include "ZQClient/ui/download/DownloadRowBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/System.h"

void CSettingsWindow::InitWindow()
{
    ui::CheckBox* block_sex = nullptr;
    ui::CheckBox* block_lgbt = nullptr;
    ui::Button* version = nullptr;
    // When a control is missing, shields_ stays empty. Refresh and OnCloseWish test it for that
    // reason.
    if (!FindParts(GetRoot(), {{L"auto_run_on_start", auto_run_on_start_},
                               {L"change_language", change_language_},
                               {L"block_sex", block_sex},
                               {L"block_lgbt", block_lgbt},
                               {L"more_clear_cache", more_clear_cache_},
                               {L"more_check_update", version}}))
        return;

    // Set before the handlers are attached, so that showing the present state does not switch
    // anything.
    auto_run_on_start_->Selected(auto_start::IsOn());
    for (const ui::EventType type : {ui::EventType::Select, ui::EventType::Unselect})
        When(*auto_run_on_start_, type, [this, type] { OnAutoStartSwitched(type == ui::EventType::Select); });
    WhenClicked(*change_language_, [this] { OnLanguageClicked(); });
    InitShields(*block_sex, *block_lgbt);
    WhenClicked(*more_clear_cache_, [this] { OnClearCacheClicked(); });
    version->SetUTF8Text(VersionText());
    WhenClicked(*version, [version] { version->SetEnabled(false); });
    WhenClicked(GetRoot(), L"more_private", OpenPrivacyPolicy);
    WhenClicked(GetRoot(), L"more_help_feedback", [] {
        if (CMainInterface* main = GetMainInterface())
            main->OpenFeedBackWebPage();
    });
}

void CSettingsWindow::InitShields(ui::CheckBox& sex, ui::CheckBox& lgbt)
{
    const auto ask_to_sign_in = [this] {
        if (CLoginInterface* login = GetLoginInterface())
            login->Login(GetHWND(), nullptr);
    };
    const auto show_error = [this](const wchar_t* why) { CToastWindow::Show(GetHWND(), why); };
    shields_.emplace(sex, lgbt, CContentShields::Host{ask_to_sign_in, show_error});
    // Another viewer may have other shields, so the boxes are read again when someone else signs
    // in or out.
    WhenViewerChanges(*this, [this](const ViewerChange& change) {
        if (change.IsOtherViewer())
            shields_->Refresh(false);
    });
}

void CSettingsWindow::Refresh(bool shield_unavailable)
{
    if (!shields_)
        return;
    change_language_->SetUTF8Text(CZQClientEnvManager::GetInstance().GetLanguageCode() + " >");
    shields_->Refresh(shield_unavailable);
    UpdateCacheSize();
}

void CSettingsWindow::OnCloseWish()
{
    // The braces make Cancelled an int, so that both branches have the type of ShieldChanged.
    End(shields_ && shields_->HasChanged() ? ShieldChanged : int{Cancelled});
}

void CSettingsWindow::OnAutoStartSwitched(bool on)
{
    // The callback is for a switch that failed: the box returns to what IsOn reports, not to the
    // opposite of the click.
    auto_start::Switch(on, ToWeakCallback([this] {
                           auto_run_on_start_->Selected(auto_start::IsOn());
                           CToastWindow::Show(GetHWND(), L"STRID_SETTING_NOT_SAVED");
                       }));
}

void CSettingsWindow::OnLanguageClicked()
{
    // This window keeps a drop-down of its own, apart from the top bar's. Both share the flag that
    // admits one choice at a time.
    if (!languageTipWindow)
        languageTipWindow = new CLanguageTipWindow;
    languageTipWindow->ShowUnder(*change_language_);
}

void CSettingsWindow::UpdateCacheSize()
{
    uthread::AskThread(uthread::FILE, caches::GetSize, ToWeakCallback([this](std::int64_t bytes) {
                           more_clear_cache_->SetText(CDownloadRowBox::FormatSize(bytes) + L" >");
                       }));
}

void CSettingsWindow::OnClearCacheClicked()
{
    Confirm(GetHWND(),
            {.text = L"STRID_SURE_CLEAR_CACHE",
             .extra_text = L"STRID_SURE_CLEAR_CACHE_EX",
             .yes_text = L"STRING_OK",
             .no_text = L"STRING_CANCEL"},
            ToWeakCallback([this] { ClearCaches(); }));
}

void CSettingsWindow::ClearCaches()
{
    CLocalData::GetInstance().ClearSearchHistory(); // its file goes with the caches
    // The label is set to zero once Clear has ended, without measuring the files again.
    uthread::AskThread(uthread::FILE, caches::Clear, ToWeakCallback([this] { more_clear_cache_->SetText(L"0M >"); }));
}
