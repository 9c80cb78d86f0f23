// Every control of the toolkit in every state, in any of the client's languages:
//     gallery [LANGUAGE [PAGE]]

#include <glib.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <string>

#include "platform/nbase/AtExitManager.h"
#include "platform/nbase/Thread.h"
#include "uikit/controls/Button.h"
#include "uikit/controls/Combo.h"
#include "uikit/controls/Option.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/controls/TabBox.h"
#include "uikit/core/LangStrings.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/WindowImplBase.h"

namespace {

using namespace ui;

// The code is what the command line gives and what names the folder under lang/. The order
// matters: InitWindow fills the combo in this order and the choice is read back by position, so
// position 2, counted from 0, is "ms".
constexpr struct {
    const char* code;
    const wchar_t* name;
} kLanguages[] = {
    {"en", L"English"},  {"zh_CN", L"简体中文"}, {"ms", L"Bahasa Melayu"}, {"in_ID", L"Bahasa Indonesia"},
    {"th", L"ภาษาไทย"},  {"vi", L"Tiếng Việt"},  {"es", L"Español"},       {"pt", L"Português"},
    {"fr", L"Français"}, {"ru", L"Русский"},     {"ar", L"العربية"},
};

// Each name is both an argument of the command line and the name of an Option in the skin, and its
// position is the index of its tab. The first is shown when no page is given.
constexpr const wchar_t* kPages[] = {L"buttons", L"texts", L"fields", L"bars", L"lists", L"cards", L"popups"};

// The entry is not deleted here; the callers hand it straight to Combo::Add.
ListContainerElement* MakeEntry(const std::wstring& text)
{
    auto* entry = new ListContainerElement;
    entry->SetAttribute(L"class", L"list_item");
    entry->SetAttribute(L"textpadding", L"12,0,12,0");
    entry->SetText(text);
    return entry;
}

class Dialog : public WindowImplBaseSysCmdCloseThis {
public:
    std::wstring GetWindowClassName() const override { return L"GalleryDialog"; }
    std::wstring GetSkinFolder() const override { return L"gallery"; }
    std::wstring GetSkinFile() const override { return L"DialogUI.xml"; }

protected:
    void InitWindow() override
    {
        for (const wchar_t* name : {L"dialog_cancel", L"dialog_delete"})
            static_cast<Button*>(FindControl(name))->AttachClick([this](EventArgs*) { return Close(), true; });
        FindControl(L"dialog_cancel")->SetFocus();
    }
};

// All pages are tabs of one skin, so InitWindow wires them up at once. Another page is only
// another tab, but another language starts the program anew.
class Gallery : public WindowImplBase {
public:
    Gallery(std::string language, std::wstring page) : language_(std::move(language)), page_(std::move(page)) {}

    std::wstring GetWindowClassName() const override { return L"Gallery"; }
    std::wstring GetSkinFolder() const override { return L"gallery"; }
    std::wstring GetSkinFile() const override { return L"GalleryUI.xml"; }

protected:
    void InitWindow() override
    {
        SetTitleText(L"Gallery");
        // Each handler keeps its own copy of i, so "fields" selects tab 2 for as long as the
        // window lives. A reference would dangle once the loop is over.
        for (int i = 0; const wchar_t* name : kPages) {
            auto* option = static_cast<Option*>(FindControl(name));
            option->AttachEvent(EventType::Select, [this, option, i](EventArgs*) {
                static_cast<TabBox*>(FindControl(L"pages"))->SelectItem(i);
                static_cast<Label*>(FindControl(L"title"))->SetText(option->GetText());
                SetTitleText(option->GetText());
                return true;
            });
            ++i;
        }
        // Comes after the loop, so that the starting page is selected with its handler already in
        // place.
        static_cast<Option*>(FindControl(page_))->Selected(true, true);

        auto* rich = static_cast<RichEdit*>(FindControl(L"edit_rich"));
        rich->AddColorTextWithFont(L"Scan the code with your phone, ", L"white65", L"system_14");
        rich->AddColorTextWithFont(L"2:30", L"app_default_hot_color", L"system_bold_20");
        rich->AddColorTextWithFont(L" left, or get a new one", L"white65", L"system_14");

        for (const wchar_t* name : {L"edit_empty", L"edit_filled", L"edit_password", L"edit_number"}) {
            Control* edit = FindControl(name);
            // Makes a handler that draws the line on the parent, which carries the picture.
            // Control and picture are copied into it because it outlives this pass of the loop.
            const auto draw_line = [edit](const wchar_t* picture) {
                return [edit, picture](EventArgs*) { return edit->GetParent()->SetBkImage(picture), true; };
            };
            edit->AttachEvent(EventType::SetFocus,
                              draw_line(L"file='login/login_input_bg_hot.png' corner='10,10,10,10'"));
            edit->AttachEvent(EventType::KillFocus, draw_line(L"file='login/login_input_bg.png' corner='10,10,10,10'"));
        }

        auto* address = static_cast<RichEdit*>(FindControl(L"edit_wrong"));
        address->AttachTextChange([this, address](EventArgs*) {
            // An empty text counts as wrong. Label and button are set when the text changes, so
            // until then they keep the state they came with.
            const bool is_right = address->GetText().ends_with(L".org");
            FindControl(L"error")->SetVisible(!is_right);
            FindControl(L"send")->SetEnabled(is_right);
            return true;
        });

        auto* combo = dynamic_cast<Combo*>(FindControl(L"combo"));
        for (const wchar_t* id : {L"STRID_FILM", L"STRID_ANIME", L"STRID_TV_PLAY", L"STRID_TV_SHOW"})
            combo->Add(MakeEntry(LangStrings::Instance()->GetText(id)));
        combo->SelectItem(0);

        auto* languages = dynamic_cast<Combo*>(FindControl(L"languages"));
        for (const auto& [code, name] : kLanguages) {
            languages->Add(MakeEntry(name));
            // The entry just added is the last one. A language missing from the table leaves
            // nothing selected here.
            if (language_ == code)
                languages->SelectItem(languages->GetCount() - 1);
        }
        // Attached after the loop has selected the current language, so that filling the combo is
        // not taken for a choice.
        languages->AttachEvent(EventType::Select, [this, languages](EventArgs*) {
            StartAgain(kLanguages[languages->GetCurSel()].code);
            return true;
        });

        static_cast<Button*>(FindControl(L"open_dialog"))->AttachClick([this](EventArgs*) {
            auto* opened = new ButtonBox; // built in front of whoever looks
            // The box joins the page empty; its name, its label and the showing of the label
            // follow as separate changes to a control that is already there. Added last, it would
            // show none of these steps.
            FindControl(L"open_dialog")->GetParent()->Add(opened);
            opened->SetName(L"opened");
            auto* words = new Label;
            words->SetText(L"Opened");
            words->SetVisible(false);
            opened->Add(words);
            words->SetVisible(true);

            auto* dialog = new Dialog;
            if (dialog->Create(GetHWND(), L"Dialog", WS_POPUP, 0)) {
                dialog->CenterWindow();
                dialog->ShowWindow();
            }
            return true;
        });
    }

    // Ends the loop that UiThread runs. The base class comes last, and nothing of this object is
    // touched after it.
    void OnFinalMessage(HWND window) override
    {
        platform::PostQuitMessage(0);
        WindowImplBase::OnFinalMessage(window);
    }

private:
    // The direction of reading is decided when the toolkit starts.
    void StartAgain(const char* language)
    {
        const std::string page = TextUtil::UnicodeToMBCS(page_);
        // When execl succeeds it does not return: the same program begins again with these
        // arguments, in the order main reads them. If it fails, the gallery goes on in the old
        // language.
        if (language_ != language)
            execl("/proc/self/exe", "gallery", language, page.c_str(), nullptr);
    }

    std::string language_;
    std::wstring page_;
};

// Runs on the thread that calls it. Init starts the toolkit before the first window is made, and
// Cleanup undoes its steps in the opposite order.
class UiThread : public nbase::FrameworkThread {
public:
    UiThread(std::string language, std::wstring page)
        : FrameworkThread("ui", LoopKind::Ui), language_(std::move(language)), page_(std::move(page))
    {
    }

protected:
    void Init() override
    {
        nbase::ThreadManager::RegisterThread(0);
        // Taken from the program's own place, so that the resources are found from whatever
        // directory it is started.
        const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        // Has to stand before Startup. Of the languages in the table only Arabic runs from right
        // to left.
        UiResources::SetRightToLeft(language_ == "ar");
        UiResources::Startup(TextUtil::MBCSToUnicode((folder / "resources/").string()), {}, false, L"themes/default",
                             L"lang/" + TextUtil::MBCSToUnicode(language_));
        UiResources::SetUIAutomationEnabled(true);
        auto* gallery = new Gallery(language_, page_);
        // Without a window no OnFinalMessage would come to end the loop, so it is ended here.
        if (!gallery->Create(nullptr, L"Gallery", WS_POPUP, 0)) {
            QuitNow();
            return;
        }
        gallery->CenterWindow();
        gallery->ShowWindow();
    }
    void Cleanup() override
    {
        UiResources::Shutdown();
        nbase::ThreadManager::UnregisterThread();
    }

private:
    std::string language_;
    std::wstring page_;
};

} // namespace

// The order counts: the display is asked for before anything is built, and at_exit is made before
// the thread object and so outlives it.
int main(int argc, char** argv)
{
    platform::RequireDisplay();
    nbase::AtExitManager at_exit;
    g_set_prgname("gallery");
    UiThread(argc > 1 ? argv[1] : "en", argc > 2 ? TextUtil::MBCSToUnicode(argv[2]) : kPages[0]).RunOnCurrentThread();
}
