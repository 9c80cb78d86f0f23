/*
 * Draws one disturbance at random, by weight, and carries it out on the viewer's client. Simple
 * steps click, type, change the windows, spoil the service's answers or halt programs, and mostly
 * ignore whether a control was there. Scenes from elsewhere go through Play, which first brings
 * back a known state. All chance comes from the Dice handed in, and each step is written down
 * before or as it is done, so that a finding can be followed back.
 */
#include "tests/soak/Checks.h"
#include "tests/soak/Steps.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <sstream>
#include <thread>

#include "platform/window/Window.h"
#include "tests/e2e/Pages.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace soak {

namespace {

// What viewers do, control by control.
constexpr const char* kJourneys[] = {
    "vip_recharge_btn go_vip pay_btn",
    "vip_recharge_btn go_vip pay_btn",
    "vip_recharge_btn go_vip membership_code_btn",
    "vip_recharge_btn go_vip manage_subscription_btn",
    "main_login_btn",
    "main_login_btn tip_logout",
    "poster",
    "poster skip_ctrl",
    "poster selector_vip_btn",
    "poster selector_vip_btn pay_btn",
    "poster download_btn download_quality_btn quality_QUIBO_LD download_episode_2 start_download",
    "poster download_btn download_quality_btn quality_QUIBO_LD download_episode_3 start_download",
    "poster player_small_wnd_btn",
    "poster full_screen_ctrl",
    "poster definition_ctrl",
    "poster close_player_btn",
    "navigator_101",
    "navigator_103",
    "navigator_107",
    "all_category_opt",
    "main_refresh_btn",
    "main_history_btn poster",
    "main_download_btn downloading",
    "main_setting_btn",
    "main_message_btn",
};

constexpr const char* kKeys[] = {"space", "Return", "Escape", "Escape",    "Tab",      "Shift+Tab", "Left",
                                 "Right", "Right",  "Up",     "Down",      "Prior",    "Next",      "Home",
                                 "End",   "Delete", "F5",     "BackSpace", "Control+a"};
constexpr const wchar_t* kTexts[] = {L"a", L"the", L"mira@example.org", L"lantern7", L"VEMO-30-GIFT", L"<b>%s'\"\\"};

constexpr const char* kPaths[] = {"/*",      "/home/*",  "/cms/*",   "/media/*",          "/user/*",
                                  "/auth/*", "/order/*", "/films/*", "/auth/pc/userInfo", "/pictures/*"};
constexpr const char* kEffects[] = {R"("delay": 3000)", R"("rate": 20000)",   R"("part": 0)",
                                    R"("part": 0.02)",  R"("part": 0.5)",     R"("status": 500)",
                                    R"("status": 403)", R"("code": "B0001")", R"("code": "A0230")",
                                    R"("data": null)",  R"("body": "<html>")"};

// The names are split at spaces and clicked in turn. A control that does not come within 3 seconds
// is passed over and the journey goes on, so a late window can still be met by the later clicks.
void MakeJourney(Run& run, Dice& dice)
{
    std::istringstream journey(dice.Pick(kJourneys));
    for (std::string control; journey >> control;) {
        const int rest = dice.Pick({0, 300, 1000});
        run.Click(control, 3000);
        Pause(rest);
    }
}

// On any control that shows, or anywhere.
POINT Aim(Run& run, Dice& dice)
{
    const std::vector<desktop::Element> windows = run.viewer.reader.Windows();
    const POINT anywhere{dice.Below(1920), dice.Below(1080)};
    // Scales a draw from 0 to 999 to the length of the list: with 7 entries, 999 gives 6993 / 1000
    // = 6, the last one. The index stays below the size, but the list must not be empty.
    const auto pick = [&](const auto& list) { return list[list.size() * dice.Below(1000) / 1000]; };
    const auto controls = windows.empty() ? windows : pick(windows).FindShowing();
    const desktop::Element control = controls.empty() ? desktop::Element() : pick(controls);
    const POINT place = control ? e2e::MiddleOf(control) : anywhere;
    run.Say("aim at " + control.Id() + " " + std::to_string(place.x) + ", " + std::to_string(place.y));
    return place;
}

void UseHands(Run& run, Dice& dice)
{
    desktop::Desktop& screen = run.viewer.screen;
    // All of these are drawn before Aim, which draws fewer numbers when no window or control
    // shows. Drawn after it, the kind of action would depend on what is on the screen.
    const int action = dice.Below(10);
    // From -10 to 9, so a drag goes from 300 pixels left and 150 up to 270 right and 135 down; 0
    // is a drag that goes nowhere.
    const int amount = dice.Below(20) - 10;
    const char* const key = dice.Pick(kKeys);
    const wchar_t* const text = dice.Pick(kTexts);
    const POINT place = Aim(run, dice);
    if (action < 5) {
        run.Say("click");
        screen.Click(place);
    } else if (action == 5) {
        run.Say("double click");
        screen.DoubleClick(place);
    } else if (action == 6) {
        run.Say("wheel " + std::to_string(amount));
        screen.Wheel(place, amount);
    } else if (action == 7) {
        run.Say("drag");
        screen.Drag(place, {place.x + 30 * amount, place.y + 15 * amount});
    } else if (action == 8) {
        run.Say(std::string("key ") + key);
        screen.Key(key);
    } else {
        run.Say("type " + utility::string::ws2s(text));
        screen.Click(place);
        screen.Type(text);
    }
}

void UseDesktop(Run& run, Dice& dice)
{
    // The player stands twice and so is chosen two times in three. The result is null when the
    // desktop does not list that window.
    const HWND window = run.Listed(dice.Pick({kMainWindow, kPlayer, kPlayer}));
    switch (dice.Below(5)) {
    case 0:
        run.Say("minimise a window");
        return run.desk.Minimize(window);
    case 1:
    case 2:
        run.Say("click on the task bar");
        return run.desk.Activate(window);
    case 3:
        // No window is activated first, so the one chosen above plays no part here.
        run.Say("Alt+F4");
        return run.viewer.screen.Key("Alt+F4");
    }
    // Only a draw of 4 comes here, as the other cases return. The other program stays in front for
    // about two seconds of typing.
    run.Say("write in another program");
    const HWND other = run.desk.Open({200, 200, 900, 700}, 0xFFFFFF);
    run.desk.Activate(other);
    for (int i = 0; i < 4; ++i, Pause(500))
        run.viewer.screen.Type(L"dear ida ");
    run.desk.Close(other);
}

void ChangeLanguage(Run& run, Dice& dice)
{
    SpeakLanguage(run, dice.Pick({"ar", "en"}));
}

void ChangeWeather(Run& run, Dice& dice)
{
    const std::string effect = dice.Pick(kEffects);
    const std::string rule = std::string(R"({"path": ")") + dice.Pick(kPaths) + R"(", "times": )" +
                             std::to_string(1 + dice.Below(6)) + ", " + effect + "}";
    // Once set it stays set, whatever effects are drawn later in this function.
    run.may_be_signed_out |= effect.find("A0230") != std::string::npos; // "sign in again"
    run.Say("weather " + rule);
    run.viewer.service.Spoil(rule);
}

void DisturbProcesses(Run& run, Dice& dice)
{
    const int pause = dice.Pick({1000, 4000});
    const int which = dice.Below(4);
    if (which == 0) {
        run.Say("the service is away");
        return run.LeaveService(pause);
    }
    if (which == 1) {
        run.Say("kill the client");
        // With the client gone, StartClient makes a new one and asks for no exit code. Were it
        // only ended and still held here, its end would be judged as a finding.
        run.client.reset();
        return run.StartClient();
    }
    run.Say("the machine sleeps");
    run.Sleep(pause);
}

// Gives a scene the signature of a step, so that the table can hold it. Language and account are
// put right before the scene, since SleepInFilm looks up the membership of run.signed_in.
template <void (*scene)(Run& run, Dice& dice)>
void Play(Run& run, Dice& dice)
{
    run.ClearUp();
    Undisturbed(run, [&] {
        SpeakEnglish(run);
        CompareAccount(run); // who is signed in may have changed since the last calm
    });
    Undisturbed(run, [&] { scene(run, dice); });
}

struct Step {
    int weight;
    void (*take)(Run& run, Dice& dice);
};
// Weights are shares of their sum, now 119, so a journey comes in about one step of three.
// TakeStep adds them up itself: a new row needs no other change, but it alters what a given seed
// does.
constexpr Step kSteps[] = {
    {40, MakeJourney},
    {25, UseHands},
    {15, UseDesktop},
    {2, ChangeLanguage},
    {12, ChangeWeather},
    {3, DisturbProcesses},
    {8, UsePhone},
    {3, ChangeMembership},
    {4, WatchElsewhere},
    {2, Play<BuyWithInterruption>},
    {2, Play<LeaveFilmToPhone>},
    {1, Play<ChooseLostQuality>},
    {1, Play<SleepInFilm>},
    {1, Play<SendBadPictures>},
};

} // namespace

// Takes each weight off the draw until it falls below zero. With a draw of 81, the first three
// rows leave 41, 16 and 1, and the next takes 2 and gives -1: ChangeLanguage. The draw is below
// the sum, so some row is always reached.
void TakeStep(Run& run, Dice& dice)
{
    int left = 0;
    for (const Step& step : kSteps)
        left += step.weight;
    left = dice.Below(left);
    for (const Step& step : kSteps)
        if ((left -= step.weight) < 0)
            return step.take(run, dice);
}

} // namespace soak
