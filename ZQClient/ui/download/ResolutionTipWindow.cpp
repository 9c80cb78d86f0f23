/*
 * Opens a small list of qualities under a button. Each Show builds the list anew, marks the
 * current quality by its code and fits the window to the rows.
 */
#include "ZQClient/ui/download/ResolutionTipWindow.h"

#include "ZQClient/ui/windows/Skin.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Button.h"
#include "utility/String.h"

namespace {

constexpr int kWidth = 115;
constexpr int kItemHeight = 30;
constexpr int kPadding = 8;

} // namespace

void CResolutionTipWindow::Show(const ui::Control& button, const std::vector<channel::DefinitionStruct>& qualities,
                                const std::string& current)
{
    ui::VBox* list = nullptr;
    if (!Prepare(button) || !FindParts(GetRoot(), {{L"qualities", list}}))
        return;
    list->RemoveAll();
    for (const channel::DefinitionStruct& quality : qualities) {
        auto* item = new ui::Button;
        item->SetName(L"quality_" + utility::string::s2ws(quality.code));
        list->Add(item);
        // Marked twice: by its class for the eye, and through UI Automation for screen readers.
        item->ApplyClass(quality.code == current ? L"quality_current" : L"quality");
        item->GetUIAProvider()->SetChosen(quality.code == current);
        item->SetText(utility::string::s2ws(quality.description));
        // The quality is copied, because the caller's list need not outlive the call.
        WhenClicked(*item, [this, quality] {
            Hide();
            on_chosen_(quality);
        });
    }
    // Four qualities give 30 * 4 + 8 = 128. Only the size is set; the position is left to
    // ShowUnder, once the size is known.
    SetWindowPosXY(nullptr, 0, 0, kWidth, kItemHeight * list->GetCount() + kPadding,
                   SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    ShowUnder(button);
}
