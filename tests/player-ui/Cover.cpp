#include <doctest/doctest.h>

#include "ZQClient/frame/player/PlayerSimplifiedCoverWindow.h"
#include "tests/cards/CardPage.h"
#include "tests/player-ui/FakePlayer.h"

namespace {

constexpr ui::UiRect kPlace{100, 50, 1380, 770};

// The cover over a plain window, with a film of ten minutes.
struct Cover {
    explicit Cover(CardPage& page) : screen(page.screen)
    {
        static auto& fake = *new FakePlayer; // the threads outlive the test
        player = &fake;
        CInterfaceComponent::GetInstance().Register("player", player);
        window = player->cover = new CPlayerSimplifiedCoverWindow;
        window->Create(page.window->GetHWND(), L"cover", WS_POPUP | WS_CLIPSIBLINGS | WS_CLIPCHILDREN, 0, true);
        platform::SetWindowPos(window->GetHWND(), nullptr, kPlace.left, kPlace.top, kPlace.GetWidth(),
                               kPlace.GetHeight(), SWP_NOZORDER);
        window->SetTitle(L"The Lantern Line · Episode 7");
        player->info.definitions = {{"QUIBO_HD", "720P", false}, {"QUIBO_LD", "360P", false}};
        player->SetState(PLAY_STATE_PLAYING);
        window->SetPosition(120'000, 600'000);
        window->SetVolume(70);
        platform::ShowWindow(window->GetHWND(), SW_SHOW);
        platform::SetFocus(window->GetHWND());
        desktop::RunFor(300);
    }
    ~Cover()
    {
        player->cover = nullptr;
        platform::DestroyWindow(window->GetHWND());
    }

    ui::Control* Find(const wchar_t* name) const { return window->FindControl(name); }
    POINT At(const wchar_t* name, double x = 0.5) const
    {
        const ui::UiRect place = Find(name)->GetPos();
        return {kPlace.left + place.left + static_cast<int>(place.GetWidth() * x), kPlace.top + place.GetCenter().y};
    }
    std::string Click(const wchar_t* name, double x = 0.5)
    {
        player->Take();
        screen.Click(At(name, x));
        desktop::WaitUntil([&] { return !player->done.empty(); }, 3000);
        return player->Take();
    }
    std::string Key(const char* name)
    {
        player->Take();
        screen.Key(name);
        desktop::WaitUntil([&] { return !player->done.empty(); }, 3000);
        return player->Take();
    }

    desktop::Desktop& screen;
    FakePlayer* player;
    CPlayerSimplifiedCoverWindow* window;
};

} // namespace

TEST_CASE("show")
{
    CardPage::Run(
        [](CardPage& page) {
            page.window->GetRoot()->SetBkColor(L"#FF506070");
            Cover cover(page);
            cover.screen.MoveMouse(cover.At(L"seek_bar", 0.6));
            desktop::RunFor(500);
            page.screen.Look().Save("/tmp/cover1.png");
            cover.screen.Click(cover.At(L"definition_ctrl"));
            desktop::RunFor(500);
            page.screen.Look().Save("/tmp/cover2.png");
            cover.window->SetSidebarShown(true);
            cover.screen.MoveMouse(cover.At(L"volume_ctrl"));
            desktop::RunFor(500);
            page.screen.Look().Save("/tmp/cover3.png");
            cover.window->SetWindowMode(DISPLAY_MODE_FULL_SCREEN);
            desktop::RunFor(500);
            page.screen.Look().Save("/tmp/cover4.png");
            cover.window->SetWindowMode(DISPLAY_MODE_SMALL_WINDOW);
            desktop::RunFor(500);
            page.screen.Look().Save("/tmp/cover5.png");
        },
        std::getenv("TEST_LANG") ? ui::TextUtil::MBCSToUnicode(std::getenv("TEST_LANG")) : L"en");
}
