/*
 * Opens the layouts that show translated texts, once in each language, and lets CheckTexts look at
 * every painted window. The language is loaded before the window is created, so that the layout is
 * built with its texts. The language strings are one instance for the whole program, so the case
 * ends by loading English again for those that follow.
 */
#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>

#include "tests/shell/Shell.h"
#include "tests/support/Texts.h"
#include "uikit/core/LangStrings.h"
#include "uikit/core/WindowImplBase.h"
#include "utility/String.h"

namespace fs = std::filesystem;

namespace {

class LayoutWindow : public ui::WindowImplBase {
public:
    explicit LayoutWindow(std::wstring file) : file_(std::move(file)) {}

private:
    std::wstring GetWindowClassName() const override { return L"LayoutWindow"; }
    // Empty, because the file name given to the constructor already carries its path below the
    // theme folder.
    std::wstring GetSkinFolder() const override { return {}; }
    std::wstring GetSkinFile() const override { return file_; }

    std::wstring file_;
};

} // namespace

TEST_CASE("What a layout says has room in every language")
{
    Shell shell;
    const fs::path resources = utility::fs::FileSystem::GetCurrentProcessDirectory() + L"resources";
    const fs::path layouts = resources / "themes/default";
    const auto speak = [&](const fs::path& language) {
        REQUIRE(ui::LangStrings::Instance()->LoadFromFile((resources / "lang" / language / "gdstrings.ini").wstring()));
    };
    for (const auto& entry : fs::recursive_directory_iterator(layouts)) {
        // The conversion to std::string works where paths are made of char, as on POSIX systems.
        const std::string name = fs::relative(entry.path(), layouts);
        if (entry.path().extension() != ".xml" || name.starts_with("gallery"))
            continue;
        std::ifstream file(entry.path());
        const std::string layout{std::istreambuf_iterator<char>(file), {}};
        // Only a file with a Window element at the start of a line, after at least one other line,
        // can be opened by itself. Without a textid there is nothing that changes with the
        // language.
        if (layout.find("\n<Window") == std::string::npos || layout.find("textid") == std::string::npos)
            continue;
        CAPTURE(name);
        for (const auto& language : fs::directory_iterator(resources / "lang")) {
            CAPTURE(language.path().filename());
            speak(language.path().filename());
            auto* window = new LayoutWindow(utility::string::s2ws(name));
            REQUIRE(window->Create(shell.owner, L"layout", WS_POPUP, 0));
            window->Paint();
            CheckTexts(*window->GetRoot());
            // Each window goes before the next language is loaded, so no open window has texts of
            // two languages.
            platform::DestroyWindow(window->GetHWND());
        }
    }
    speak("en");
}
