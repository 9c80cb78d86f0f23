/*
 * Opens the language drop-down and the settings window for the top bar. The language window is
 * made on first use and kept, while the settings window is made anew for each showing, and its
 * pointer also tells whether it is open. When it ends, its result decides whether the pages are
 * refreshed.
 */
#include "ZQClient/frame/settings/SettingsButtons.h"

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/frame/settings/LanguageTipWindow.h"
#include "ZQClient/frame/settings/SettingsWindow.h"
#include "ZQClient/ui/windows/Skin.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"

CSettingsButtons::CSettingsButtons(ui::Button& language_button) : language_button_(language_button)
{
    language_button_.SetText(GetCurrentLanguage().name);
    for (const ui::EventType type : {ui::EventType::Click, ui::EventType::MouseHover})
        When(language_button_, type, [this] { ShowLanguageWindow(); });
}

void CSettingsButtons::ShowLanguageWindow()
{
    if (!languageTipWindow)
        languageTipWindow = new CLanguageTipWindow;
    languageTipWindow->ShowUnder(language_button_);
}

bool CSettingsButtons::ShowSettingWindow(bool show, bool shield_unavailable)
{
    // A wish to hide is passed on to the open window; with none open there is nothing to do, which
    // counts as success.
    if (settingsWindow && !show)
        settingsWindow->OnCloseWish();
    if (settingsWindow || !show)
        return true;
    auto* window = new CSettingsWindow;
    if (!window->Open(nullptr, ToWeakCallback([this](int result) { OnSettingsClosed(result); }),
                      {.name = L"ZQClientSettingWindow"}))
        return false;
    // Set only after Open has succeeded, so a failed try leaves it null and the next call tries
    // again.
    settingsWindow = window;
    settingsWindow->Refresh(shield_unavailable);
    return true;
}

void CSettingsButtons::OnSettingsClosed(int result)
{
    settingsWindow = nullptr;
    CMainInterface* main = GetMainInterface();
    if (main && result == CSettingsWindow::ShieldChanged) // once the cover has gone
        nbase::PostTaskToThread(uthread::UI, ToWeakCallback([main] { main->RefreshAllPages(true); }));
}
