#pragma once

#include <map>
#include <string>
#include <vector>

#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/ui/windows/DialogWindow.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/CheckBox.h"

class CResolutionTipWindow;

// Where a member picks episodes and a quality. It only adds rows to the database; the scheduler hears of them.
class CPlayerDownloadWindow : public CDialogWindow {
public:
    using Qualities = std::vector<channel::DefinitionStruct>;

    // Over the player, or over the main window (none).
    static void Show(HWND over, const channel::DramaDetailStruct& album, const Qualities& qualities,
                     const std::string& quality);

    std::wstring GetSkinFile() const override { return L"PlayerDownloadUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"PlayerDownloadWindow"; }

protected:
    void InitWindow() override;

private:
    struct Episode {
        int number = 0;
        ui::CheckBox* box = nullptr;
    };

    void AddEpisodes(ui::Box& parent);
    void ShowQualityTipWindow();
    void OnQualitySelected(const channel::DefinitionStruct& quality);
    void SelectAll(bool selected);
    void UpdateButtons();
    void OnStartDownloadClicked();

    channel::DramaDetailStruct album_;
    Qualities qualities_;
    std::string quality_;
    std::map<std::string, Episode> episodes_; // by id
    CResolutionTipWindow* quality_tip_ = nullptr;

    ui::Button* quality_button_ = nullptr;
    ui::Button* start_ = nullptr;
    ui::CheckBox* select_all_ = nullptr;
};
