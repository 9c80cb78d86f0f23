#pragma once

#include <filesystem>
#include <fstream>
#include <functional>
#include <string>

#include "tests/desktop/Desktop.h"
#include "uikit/controls/Box.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/WindowImplBase.h"

// The toolkit with a theme of its own, which lies in a folder of this process.
class Toolkit {
public:
    explicit Toolkit(const std::wstring& language = L"en_US", const std::string& global = "<Global></Global>")
    {
        std::filesystem::create_directories(Theme());
        Write("global.xml", global);
        ui::UiResources::SetRightToLeft(language == L"ar");
        ui::UiResources::Startup(ui::TextUtil::MBCSToUnicode(Folder().string()) + L"/", {}, false, L"themes/default",
                                 L"lang/" + language);
    }
    ~Toolkit() { ui::UiResources::Shutdown(); }
    Toolkit(const Toolkit&) = delete;
    Toolkit& operator=(const Toolkit&) = delete;

    static void Write(const std::string& file, const std::string& content)
    {
        std::ofstream(Theme() / file, std::ios::binary) << content;
    }

private:
    static std::filesystem::path Folder() { return std::filesystem::path(std::getenv("HOME")) / "resources"; }
    static std::filesystem::path Theme() { return Folder() / "themes/default"; }
};

// One desktop and one toolkit for all tests of a file: a process talks to one X server in its life.
inline desktop::Desktop& Stage()
{
    static desktop::Desktop screen;
    [[maybe_unused]] static const auto* toolkit = new Toolkit; // its tables are needed to the end
    return screen;
}

// A window whose layout is given as text. It deletes itself like every window; `gone` tells that it has.
class LayoutWindow : public ui::WindowImplBase {
public:
    explicit LayoutWindow(const std::string& layout, bool* gone = nullptr) : gone_(gone)
    {
        static int count = 0;
        file_ = "window" + std::to_string(++count) + ".xml";
        Toolkit::Write(file_, layout);
    }
    ~LayoutWindow() override
    {
        if (gone_)
            *gone_ = true;
    }

    bool Open(const ui::UiRect& place, HWND owner = nullptr, bool layered = false)
    {
        if (!Create(owner, L"window", WS_POPUP, 0, layered, place))
            return false;
        ShowWindow();
        return true;
    }

    std::wstring GetWindowClassName() const override { return L"LayoutWindow"; }
    std::wstring GetSkinFolder() const override { return {}; }
    std::wstring GetSkinFile() const override { return ui::TextUtil::MBCSToUnicode(file_); }
    ui::Control* CreateControl(const std::wstring& name) override
    {
        return create_control ? create_control(name) : nullptr;
    }

    std::function<ui::Control*(const std::wstring&)> create_control;

private:
    std::string file_;
    bool* gone_;
};
