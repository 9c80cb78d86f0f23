#include "ZQClient/frame/settings/LanguageTipWindow.h"

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "platform/window/Window.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/ScrollBar.h"
#include "utility/String.h"

lang::Language GetCurrentLanguage()
{
    return lang::FindLanguage(utility::string::s2ws(CZQClientEnvManager::GetInstance().GetLanguageCode()));
}

void CLanguageTipWindow::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"client", list_}}))
        return;
    if (ui::ScrollBar* bar = list_->GetVerticalScrollBar())
        bar->SetAutoHideScroll(false);
    for (const lang::Language& language : lang::GetLanguagesToChoose()) {
        auto* item = new ui::Button;
        item->SetName(L"language_" + language.code);
        list_->Add(item);
        const bool is_current = language.code == GetCurrentLanguage().code;
        item->ApplyClass(is_current ? L"language_current" : L"language_other");
        if (is_current)
            current_ = item;
        item->SetText(language.name);
        WhenClicked(*item, [this, language] { OnLanguageItemClicked(language); });
    }
}

LRESULT CLanguageTipWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_SHOWWINDOW && wParam && current_) {
        GetRoot()->SetPos(platform::GetClientRect(GetHWND())); // the list needs its height
        list_->EnsureVisible(current_->GetPos());
    }
    return CDropDownWindow::HandleMessage(message, wParam, lParam);
}

void CLanguageTipWindow::OnLanguageItemClicked(const lang::Language& language)
{
    CMainInterface* main = GetMainInterface();
    if (!main || language.code == GetCurrentLanguage().code)
        return;
    Hide();
    CZQClientEnvManager& environment = CZQClientEnvManager::GetInstance();
    const env::ClientSettings before = environment.GetSettings();
    if (environment.ChangeSettings([&](auto& settings) { settings.lang.tag = utility::string::ws2s(language.code); }))
        return main->ReStart();
    environment.SaveSettings(before); // or the next setting that can be saved would take it along
    CToastWindow::Show(platform::GetOwner(GetHWND()), L"STRID_SETTING_NOT_SAVED");
}
