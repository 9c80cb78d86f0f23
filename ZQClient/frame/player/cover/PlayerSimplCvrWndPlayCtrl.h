#pragma once

#include <set>

#include "ZQClient/frame/player/cover/PlayerSimplCvrWndBaseAndInit.h"
#include "ZQClient/ui/player/PlayerSkipTip.h"
#include "ZQClient/ui/windows/Uninvited.h"

namespace pay {
struct FavorableVipGoods;
}

// The controls, the keys and the tips.
class CPlayerSimplCvrWndPlayCtrl : public CPlayerSimplCvrWndBaseAndInit {
public:
    // Something else is about to play. A file has no side bar and no bullet comments.
    void BeginPlay(bool is_online);
    void ShowNotice(const std::wstring& text_id);               // why nothing plays, until the next play
    void ShowWord(const std::wstring& text_id);                 // for some seconds, over what plays
    virtual void SetPosition(int position_ms, int duration_ms); // some times a second while it plays
    void SetSkipMarks(const CPlayerSkipTip::Marks& marks);
    void SetVolume(int volume);
    void SetNextEnabled(bool enabled);
    void TogglePopup(bool show); // false closes the list that is open
    bool HasControls() const;    // also while they hide until the mouse moves

    enum Tip { TIP_VIP = 0, TIP_LOGIN = 1, TIP_SKIP = 2, TIP_SPEED = 3 };
    void HideTip(int kind);
    void HideTipAnimated(); // that of membership
    void ShowVipGiftTip(const pay::FavorableVipGoods& goods);
    bool IsVipTipVisible() const;

    // Keys reach it also while the player window has the focus.
    bool OnPlayerKeyDown(int key);
    bool OnPlayerKeyUp(int key);

    void SetFlag(int) {}

protected:
    std::vector<SkinPart> GetParts() override;
    void AttachHandlers() override;
    void UpdateMode() override;
    void ShowBars(bool show) override;
    bool MustKeepBars() const override;
    void OnMouseMoved() override;
    bool CloseWhatLiesOver() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    virtual void OnPlayStateChanged() {}

    bool is_online_ = true;

private:
    void ShowSpeedTip(const std::wstring& text_id, int milliseconds); // 0: it stays
    void EndFastPlay();

    CPlayerCtrlBox* controls_ = nullptr;
    ui::Box* vip_tip_ = nullptr;
    ui::Label* vip_tip_text_ = nullptr;
    ui::Label* vip_tip_price_ = nullptr;
    ui::Label* vip_tip_gift_ = nullptr;
    ui::Button* vip_tip_open_ = nullptr;
    ui::Button* vip_tip_close_ = nullptr;
    CPlayerSkipTip* skip_tip_ = nullptr;
    ui::Box* notice_ = nullptr;
    ui::Label* notice_text_ = nullptr;
    ui::Box* speed_tip_ = nullptr;
    ui::Label* speed_tip_text_ = nullptr;

    std::set<int> pressed_keys_; // that mean the film; they act when they are let go
    float rate_before_ = 0;      // while a held key plays faster
    std::uint64_t last_key_ms_ = 0;
};
