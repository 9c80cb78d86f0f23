#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "ZQClient/data/channel/ChannelPageStruct.h"

#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/main/StartUp.h"
#include "ZQClient/ui/windows/SharedControls.h"
#include "tests/desktop/Desktop.h"
#include "tests/support/BeginAnew.h"
#include "tests/support/ClientThreads.h"
#include "uikit/controls/Box.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/WindowImplBase.h"

// A window with a page of cards, as the channel pages show them, over a desktop and a service of the test's own. Its
// body runs on the client's UI thread:
//
//     CardPage::Run([](CardPage& page) { ... page.list->Add(row); page.Layout(); CHECK(...); });
class CardPage {
public:
    static void Run(const std::function<void(CardPage&)>& body, const std::wstring& language = L"en")
    {
        static auto& screen = *new desktop::Desktop(desktop::DefaultKind(), {1600, 900}); // outlives the UI thread
        static const StandIn service;
        ClientThreads::Start();
        ClientThreads::OnUi([&] {
            static const bool started = StartToolkit(language);
            (void)started;
            BeginAnew(service);
            CardPage page(screen, service);
            body(page);
        });
    }

    ~CardPage() { platform::DestroyWindow(window->GetHWND()); }

    // The first page of the service, as the client reads it.
    static channel::ChannelPageStruct AskForPage()
    {
        std::string answer;
        CDataCenter::GetInstance().RequestNavigationBar({}, [&](const std::string& text, auto&&...) { answer = text; });
        desktop::WaitUntil([&] { return !answer.empty(); });
        const std::size_t id = answer.find("\"id\":") + 5;
        const std::string number = answer.substr(id, answer.find_first_not_of("0123456789", id) - id);
        answer.clear();
        CDataCenter::GetInstance().RequestHomePage({}, number, [&](const std::string& text) { answer = text; });
        desktop::WaitUntil([&] { return !answer.empty(); });
        return channel::page_parser::Parse(answer).value();
    }

    void Layout() const { window->Paint(); }

    desktop::Desktop& screen;
    const StandIn& service;
    ui::Window* window = nullptr; // deletes itself
    ui::Box* list = nullptr;

private:
    class PageWindow : public ui::WindowImplBase {
        std::wstring GetWindowClassName() const override { return L"CardPage"; }
        std::wstring GetSkinFolder() const override { return {}; }
        std::wstring GetSkinFile() const override
        {
            return LR"(<Window size="1600,900"><VScrollBox name="list" bkcolor="window" vscrollbar="true"/></Window>)";
        }
    };

    CardPage(desktop::Desktop& screen, const StandIn& service) : screen(screen), service(service)
    {
        window = new PageWindow;
        window->Create(nullptr, L"cards", WS_POPUP, 0, false, {0, 0, 1600, 900});
        list = static_cast<ui::Box*>(window->FindControl(L"list"));
        window->ShowWindow();
    }

    static bool StartToolkit(const std::wstring& language)
    {
        const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "resources/";
        ui::UiResources::Startup(ui::TextUtil::MBCSToUnicode(folder.string()), CreateSharedControl, false,
                                 L"themes/default", L"lang/" + language);
        startup::FillEnvironment();
        return true;
    }
};
