/*
 * A drop-down window for picking a video quality: it keeps the callback for the choice and names
 * its skin and window class, while Show takes the button, the qualities and the current one.
 */
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ZQClient/data/channel/EpisodeStruct.h"
#include "ZQClient/ui/windows/DropDownWindow.h"

// The qualities to choose from, under their button.
class CResolutionTipWindow : public CDropDownWindow {
public:
    using OnChosen = std::function<void(const channel::DefinitionStruct& quality)>;

    // Taken by value and moved, so the window holds its own callback.
    explicit CResolutionTipWindow(OnChosen on_chosen) : on_chosen_(std::move(on_chosen)) {}

    void Show(const ui::Control& button, const std::vector<channel::DefinitionStruct>& qualities,
              const std::string& current);

    std::wstring GetSkinFile() const override { return L"ResolutionTipUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientPlayerDownloadQualityTipWindow"; }

private:
    OnChosen on_chosen_;
};
