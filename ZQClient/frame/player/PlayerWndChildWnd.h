#pragma once

#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/frame/player/PlayerWndInternal.h"

class CNothingWindow;
class CPlayerSidebarWindow;
class CPlayerSimplifiedCoverWindow;
class CZimZimTryWatchEndWindow;

// The native windows over and beside the picture, and the display modes.
class CPlayerWndChildWnd : public CPlayerWndInternal {
public:
    // ---- CPlayerInterface
    void EnterFullScreen() override;
    void ExitFullScreen() override;
    bool IsFullScreen() override { return is_full_screen_; }
    HWND GetCoverHWND() override;
    HWND GetDefaultOwnerHWND() override { return GetCoverHWND(); }
    HWND GetSidebarHWND() override;
    void ShowSidebar(bool show) override;
    bool IsSidebarHidden() override;
    int ShowSidebarSelector() override;
    int ShowSidebarTrailer() override;
    bool OnButtonClicked(const ui::EventArgs& args) override;
    void SetSimilarAlbumCollected(const std::string& album_id, int collected) override;
    int CheckDanmuInput(const std::wstring& text) override;
    void SetCoverFlag(int flag) override;

    std::shared_ptr<void> HoldFilm() override;
    void OpenVipPayWindow(const std::string& source, HWND owner, std::function<void()> as_member) override;
    int ShowLogin(HWND owner) override;
    void OpenDownloadWindow() override;
    void SetVipOfferKind(int kind) override { vip_offer_kind_ = kind; }
    void ClearVipDiscountOffer() override;
    void RequestMostFavorableVipGoods() override;
    void ClearFavorableVipGoods() override;

    // ---- CModalParentWindow
    HWND GetParentHWND() override;
    void DisableForModal() override;
    void EnableAfterModal() override;

protected:
    bool InitWnd_InitListener() override;
    bool InitWnd_InitPos() override;
    void DoClosePlayer(bool by_viewer) override;
    void SetPlayState(int state, int sub_state = -1) override;
    void ResetPlayData() override;
    void SetMediaTitle(const std::wstring& title) override;
    void ShowTopmostButtons(bool topmost) override;
    void ShowMainFrameButton(bool show) override;
    bool IsChildWindowHandle(HWND window) const override;

    virtual void OnPlayerStateChanged(int state, const std::string& error);
    virtual void OnLoginStateChanged(bool signed_in);
    virtual bool BeforePopVipPayWnd(HWND& owner, CModalParentWindow*& parent, HWND given_owner);

    ui::Ref<CPlayerSimplifiedCoverWindow> cover_;
    ui::Ref<CPlayerSidebarWindow> sidebar_;

    void SetDisplayMode(int mode);
    void ShowPlayerWindow(bool show_cover);
    void ShowCoverWindow(bool show);
    void StowCover(bool stow); // out of the way of something else over the picture
    void HideAllWindows();
    void ShowSidebarArea(bool show); // for now; the next album comes in the display mode that the viewer chose
    void LoadSidebar(const channel::DramaDetailStruct& detail, const std::string& episode_id);
    void ResetSidebar();
    void EnterSmallWindowMode();
    int LeaveSmallWindow(bool closing);
    // What needs the buttons of the whole window ends full screen. In the small window it waits until the viewer leaves
    // that, which would grow over whatever else he does.
    void ShowInWholeWindow(std::function<void()> show);

    // ---- The end of a trial. Over the picture, in place of the cover, until the next play.
    enum TrialEnd { TRIAL_END_VIP = 1, TRIAL_END_LOGIN = 2 };
    void ShowTryWatchEndWindow(TrialEnd kind); // once the viewer can see it
    void HideTryWatchEndWindows();
    void RequestPlayEndDiscount();

    bool IsHeldFromAbove() const; // by a window over the player: what would begin or go on now waits, too

    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnMouseMove(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

private:
    bool CreateSimplifiedCoverWindow();
    void CreateSidebarWindow();
    CZimZimTryWatchEndWindow* TrialEndWindow(TrialEnd kind); // made when it is first needed
    void CoverWithTrialEnd(TrialEnd kind);
    void EnableChildWindows(bool enable);
    void OnWindowPosChanged(const WINDOWPOS& position);
    void FocusPicture();
    bool OnKeyUp(int key);
    void CloseSmallWindow();
    void ForgetAfterSmallWindow();
    void FollowDesktop();
    void OnPlayEndDiscountResponse(const std::string& answer);
    void OnFavorableVipGoodsResponse(const std::string& answer);
    void ShowGiftTip();
    void ReleaseFilm();

    ui::Ref<CZimZimTryWatchEndWindow> trial_ends_[2]; // for membership, for signing in
    int film_holds_ = 0;                              // see HoldFilm
    std::shared_ptr<void> login_hold_;                // while the viewer signs in over the player

    pay::VipDiscountGoods play_end_discount_;
    pay::FavorableVipGoods favorable_vip_goods_;
    int vip_offer_kind_ = 0;
    nbase::WeakCallbackFlag play_end_request_;
    nbase::WeakCallbackFlag favorable_request_;

    bool is_full_screen_ = false;
    int mode_before_full_screen_ = DISPLAY_MODE_NORMAL;
    std::function<void()> after_small_window_; // what waits until the viewer leaves it
    nbase::WeakCallbackFlag trial_end_waits_;
    int mode_before_small_window_ = DISPLAY_MODE_NORMAL;
    bool was_shown_ = false;
};
