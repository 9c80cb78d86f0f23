/*
 * Opens the login window against the test service and counts how often it asks for the state of
 * the sign-in code. The same count is taken while the service answers well, while that path is
 * made to fail, and after it has recovered, so the test sees the questions grow rarer and then
 * come back to their old pace.
 */
#include <doctest/doctest.h>

#include "ZQClient/core/InterfaceComponent.h"
#include "ZQClient/frame/account/LoginWindow.h"
#include "tests/cards/CardPage.h"
#include "tests/support/MainWindow.h"

namespace {

class MainWindow : public EmptyMainWindow {
    bool IsLoginWindowVisible(bool) override { return true; }
};

} // namespace

TEST_CASE("While the service fails it is asked ever less whether a phone has read the code")
{
    CardPage::Run([](CardPage& page) {
        CInterfaceComponent::GetInstance().Register("main", new MainWindow);
        auto* window = new CLoginWindow;
        REQUIRE(window->Open(page.window->GetHWND()));
        const std::string state = "/user/pc/qrcode/state";
        const auto questions_in = [&](int milliseconds) {
            page.service.Control("DELETE", "requests");
            desktop::RunFor(milliseconds);
            const std::string asked = page.service.Control("GET", "requests?path=" + state);
            int count = 0;
            for (std::size_t at = 0; (at = asked.find(state, at)) != std::string::npos; ++at)
                ++count;
            return count;
        };
        REQUIRE(desktop::WaitUntil([&] { return questions_in(1000) > 0; }));
        CHECK(questions_in(6000) >= 3);

        page.service.Control("POST", "weather", R"({"path": ")" + state + R"(", "code": "B0001"})");
        // The count is dropped: these six seconds only let the pauses grow before the twelve that
        // matter.
        questions_in(6000);
        const int in_vain = questions_in(12000);
        CHECK(in_vain > 0);
        // The old pace of three in six seconds would give at least six in twelve, so four at most
        // means longer pauses.
        CHECK(in_vain <= 4);
        page.service.Control("DELETE", "weather");
        // The long pause that was running when the failure ended may first have to pass, so this
        // count is dropped too.
        questions_in(7000);
        CHECK(questions_in(6000) >= 3);
        window->End(CDialogWindow::Cancelled);
    });
}
