/*
 * Builds the tray menu from one table in two forms: Entries returns it as a list for the tray, and
 * InitWindow ties it to the rows of a window of our own. Either way a choice ends in the entry's
 * function.
 */
#include "ZQClient/frame/shell/TrayMenuWindow.h"

#include <chrono>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/ui/windows/Skin.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Window.h"
#include "uikit/controls/Button.h"

using namespace std::chrono_literals;

namespace {

void Quit()
{
    if (CMainInterface* main = GetMainInterface())
        main->ClosePopupWindow();
    // Exit follows 200 ms after the pop-up windows were told to close. The main interface is
    // fetched again then, as it may be gone by that time.
    const auto end = [] {
        if (CMainInterface* main = GetMainInterface())
            main->Exit();
    };
    nbase::PostDelayedTaskToThread(uthread::UI, end, 200ms);
}

struct Entry {
    const wchar_t* control;
    const wchar_t* text_id;
    void (*choose)();
};

constexpr Entry kEntries[] = {{L"exit_app_btn", L"STRID_QUIT", Quit}};

} // namespace

std::vector<platform::TrayMenuEntry> CTrayMenuWindow::Entries()
{
    std::vector<platform::TrayMenuEntry> entries;
    for (const Entry& entry : kEntries)
        entries.push_back({TextOf(entry.text_id), entry.choose});
    return entries;
}

void CTrayMenuWindow::InitWindow()
{
    for (const Entry& entry : kEntries) {
        auto* row = GetRoot()->FindSubControl<ui::ButtonBox>(entry.control);
        auto* text = row ? row->FindSubControl<ui::Label>(L"text") : nullptr;
        // An entry whose row or label is not in the skin is left out; the others still work.
        if (!text)
            continue;
        text->SetTextId(entry.text_id);
        // The reference to the entry stays valid after the loop because kEntries is static.
        WhenClicked(*row, [this, &entry] {
            platform::ShowWindow(GetHWND(), SW_HIDE);
            entry.choose();
        });
    }
}
