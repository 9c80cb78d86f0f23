#pragma once

#include "platform/nbase/WeakCallback.h"
#include "uikit/controls/Button.h"
#include "uikit/core/Ref.h"

class CLanguageTipWindow;
class CSettingsWindow;

// What the top bar's buttons for the settings and the language open.
class CSettingsButtons : public nbase::SupportWeakCallback {
public:
    explicit CSettingsButtons(ui::Button& language_button);

    bool ShowSettingWindow(bool show, bool shield_unavailable);

private:
    void ShowLanguageWindow();
    void OnSettingsClosed(int result);

    ui::Button& language_button_;
    CLanguageTipWindow* languageTipWindow = nullptr; // lives as long as the main window
    ui::Ref<CSettingsWindow> settingsWindow;         // while it shows
};
