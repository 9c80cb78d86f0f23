#include "ZQClient/frame/browse/ChannelNetDisconnectPopWnd.h"

#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "uikit/controls/Button.h"

namespace {

constexpr int kLongestText = 1024;
constexpr int kAroundTexts = 40;
constexpr int kHeight = 34;

} // namespace

void CChannelNetDisconnectPopWnd::InitWindow()
{
    auto* refresh = GetRoot()->FindSubControl<ui::ButtonBox>(L"refresh");
    auto* reason = GetRoot()->FindSubControl<ui::Label>(L"label1");
    auto* action = GetRoot()->FindSubControl<ui::Label>(L"label2");
    if (!refresh || !reason || !action)
        return;
    WhenClicked(*refresh, [this] {
        ShowWindow(false, false);
        if (try_again)
            try_again();
    });
    SetInitSize(FitLabelToText(*reason, kLongestText).cx + FitLabelToText(*action, kLongestText).cx + kAroundTexts,
                kHeight);
}
