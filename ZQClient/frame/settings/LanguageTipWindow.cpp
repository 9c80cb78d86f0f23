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
    ui::ListBox* list = nullptr;
    if (!FindParts(GetRoot(), {{L"client", list}}))
        return;
    if (ui::ScrollBar* bar = list->GetVerticalScrollBar())
        bar->SetAutoHideScroll(false);
    for (const lang::Language& language : lang::GetLanguagesToChoose()) {
        auto* item = new ui::Button;
        item->SetName(L"language_" + language.code);
        list->Add(item);
        item->ApplyClass(language.code == GetCurrentLanguage().code ? L"language_current" : L"language_other");
        item->SetText(language.name);
        WhenClicked(*item, [this, language] { OnLanguageItemClicked(language); });
    }
}

void CLanguageTipWindow::OnLanguageItemClicked(const lang::Language& language)
{
    CMainInterface* main = GetMainInterface();
    if (!main || language.code == GetCurrentLanguage().code)
        return;
    Hide();
    CZQClientEnvManager& environment = CZQClientEnvManager::GetInstance();
    env::ClientSettings settings = environment.GetSettings();
    settings.lang.tag = utility::string::ws2s(language.code);
    if (environment.SaveSettings(settings))
        main->ReStart();
    else
        CToastWindow::Show(platform::GetOwner(GetHWND()), L"STRID_SETTING_NOT_SAVED");
}
