/*
 * Fills a drop-down list with the languages, marks the current one, and turns a click into a saved
 * setting followed by a new start of the client. A click writes the new tag through the settings
 * manager and leaves a callback, which hops to the UI thread. There a success restarts the client,
 * while a failure puts the former tag back and shows a toast. One flag, shared by all instances of
 * the window, blocks a second choice while the first is being written.
 */
#include "ZQClient/frame/settings/LanguageTipWindow.h"

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Window.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/ScrollBar.h"
#include "utility/String.h"

namespace {

// The client that starts again reads the choice from the disk. Whichever window is asked, there is one at a time.
bool is_choice_being_saved = false;

void SetLanguage(const std::string& code, utility::fs::FileWriter::Done done = {})
{
    CZQClientEnvManager::GetInstance().ChangeSettings([&](auto& settings) { settings.lang.tag = code; },
                                                      std::move(done));
}

void OnChoiceSaved(bool is_saved, const std::string& before, HWND window)
{
    // Cleared for both outcomes, so after a failure the viewer can choose again.
    is_choice_being_saved = false;
    if (!is_saved) {
        SetLanguage(before); // or the next setting that can be saved would take it along
        CToastWindow::Show(window, L"STRID_SETTING_NOT_SAVED");
    } else if (CMainInterface* main = GetMainInterface()) {
        main->ReStart();
    }
}

} // namespace

lang::Language GetCurrentLanguage()
{
    return lang::FindLanguage(utility::string::s2ws(CZQClientEnvManager::GetInstance().GetLanguageCode()));
}

void CLanguageTipWindow::InitWindow()
{
    // On failure current_ stays null, which HandleMessage tests before it scrolls.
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
        item->GetUIAProvider()->SetChosen(is_current);
        if (is_current)
            current_ = item;
        item->SetText(language.name);
        // The language is captured by value, as the click comes long after this loop has ended.
        WhenClicked(*item, [this, language] { OnLanguageItemClicked(language); });
    }
}

LRESULT CLanguageTipWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // wParam is zero when the window is being hidden.
    if (message == WM_SHOWWINDOW && wParam && current_) {
        GetRoot()->SetPos(platform::GetClientRect(GetHWND())); // the list needs its height
        list_->EnsureVisible(current_->GetPos());
    }
    return CDropDownWindow::HandleMessage(message, wParam, lParam);
}

void CLanguageTipWindow::OnLanguageItemClicked(const lang::Language& language)
{
    if (is_choice_being_saved || language.code == GetCurrentLanguage().code)
        return;
    Hide();
    is_choice_being_saved = true;
    // Read before SetLanguage overwrites it, as this is what a failed write goes back to.
    const std::string before = CZQClientEnvManager::GetInstance().GetSettings().lang.tag;
    // The callback holds copies and not this object. The toast goes to the owner, since this
    // window is hidden by then.
    const auto end = [before, window = platform::GetOwner(GetHWND())](bool is_saved) {
        nbase::PostTaskToThread(uthread::UI, [=] { OnChoiceSaved(is_saved, before, window); });
    };
    SetLanguage(utility::string::ws2s(language.code), end);
}
