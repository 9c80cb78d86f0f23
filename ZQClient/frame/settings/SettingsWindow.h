#pragma once

#include <optional>

#include "ZQClient/frame/settings/ContentShields.h"
#include "ZQClient/ui/windows/SheetWindow.h"

class CLanguageTipWindow;

// The settings: starting with the desktop, language, shields, caches, version, and the ways to the operator's pages.
class CSettingsWindow : public CSheetWindow {
public:
    static constexpr int ShieldChanged = 2; // a result: the pages hold what they should not, or lack what they may

    void Refresh(bool shield_unavailable);

    std::wstring GetSkinFile() const override { return L"MainSettingsUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"SettingsWindow"; }

    void OnCloseWish() override;

protected:
    void InitWindow() override;

private:
    void InitShields(ui::CheckBox& sex, ui::CheckBox& lgbt);
    void OnAutoStartSwitched(bool on);
    void OnLanguageClicked();
    void UpdateCacheSize();
    void OnClearCacheClicked();
    void ClearCaches();

    ui::CheckBox* auto_run_on_start_ = nullptr;
    ui::Button* change_language_ = nullptr;
    ui::Button* more_clear_cache_ = nullptr;
    std::optional<CContentShields> shields_; // none when the layout lacks a control
    CLanguageTipWindow* languageTipWindow = nullptr;
};
