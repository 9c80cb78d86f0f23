#pragma once

#include <functional>
#include <string>

#include "ZQClient/ui/player/PlayerSeekBar.h"
#include "uikit/controls/Button.h"

// The controls of the player and the lists that open over them. The box is as large as the picture and leaves the mouse
// to what lies below, but for its bar at the foot. It acts through CPlayerInterface, and hears of changes by the event
// bus and from the cover that it is part of.
class CPlayerCtrlBox : public ui::Box {
public:
    std::wstring GetType() const override { return L"PlayerCtrlBox"; }
    void SetPos(ui::UiRect rect) override;

    bool Attach(); // once, when the layout stands. False when the layout lacks something.

    void SetPosition(int position_ms, int duration_ms);
    void SetVolume(int volume);
    void SetNextEnabled(bool enabled);
    void ShowSubtitleButton(bool show);
    void ShowDanmuButton(bool show);
    void SetFullScreen(bool full_screen);
    void ShowBar(bool show);

    bool ClosePopup();        // false when none is open
    bool MoveInMenu(int key); // in the list that is open; false when it does not
    bool IsInUse() const;     // the viewer drags something or has a list open
    void OnMouseMoved(ui::CPoint point);

    // What a click on the picture and the space key do too.
    static void TogglePlay();
    static bool CanPause(); // the film runs, or will once it has loaded
    static void ToggleFullScreen();

private:
    void ListenToPlayer();
    void ShowPlayState();
    void ShowSpeed(float speed);
    void ShowDanmuSwitch();
    void ShowDefinition();

    static void StepDanmuSwitch();
    bool OnSeekBar(bool let_go);
    void ShowSeekTime(ui::CPoint mouse);
    void PlaceOver(ui::Control& control, int middle, int bottom); // inside the box

    // ---- Lists. One is open at a time.
    void TogglePopup(ui::Box& popup, ui::Control& button);
    void AddChoice(ui::Box& list, const std::wstring& text, bool is_chosen, std::function<void()> choose,
                   bool for_members = false);
    void PlacePopup();
    void FillSubtitles();
    void FillSpeeds();
    void FillDefinitions();

    ui::Box* bar_ = nullptr;
    CPlayerSeekBar* seek_bar_ = nullptr;
    ui::Label* seek_time_ = nullptr;
    ui::Button* play_ = nullptr;
    ui::Button* next_ = nullptr;
    ui::Button* volume_ = nullptr;
    ui::Label* time_now_ = nullptr;
    ui::Label* time_all_ = nullptr;
    ui::Button* danmu_ = nullptr;
    ui::Button* subtitle_ = nullptr;
    ui::Button* speed_ = nullptr;
    ui::Button* definition_ = nullptr;
    ui::Button* full_screen_ = nullptr;
    ui::Box* volume_popup_ = nullptr;
    ui::Label* volume_text_ = nullptr;
    ui::Slider* volume_slider_ = nullptr;
    ui::Box* subtitle_popup_ = nullptr;
    ui::Box* speed_popup_ = nullptr;
    ui::Box* definition_popup_ = nullptr;

    ui::Box* open_popup_ = nullptr;
    ui::Control* popup_button_ = nullptr; // that opened it
    int shown_second_ = -1;
    int duration_ms_ = 0;
};
