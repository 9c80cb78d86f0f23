#include "ZQClient/frame/shell/MainFramePopWnd.h"

#include <glog/logging.h>

#include <chrono>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/frame/notices/HomeNews.h"
#include "ZQClient/frame/notices/UpdateCheck.h"
#include "ZQClient/ui/windows/LoadingToastWindow.h"
#include "ZQClient/ui/windows/NothingWindow.h"
#include "ZQClient/ui/windows/ObscureCover.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

using namespace std::chrono_literals;

namespace {

// The offers of membership lie between the two.
constexpr int kUpdatePriority = 1;
constexpr int kNewsPriority = 4;

} // namespace

// ---- Start

CMainFramePopWnd::CMainFramePopWnd()
{
    update_ = std::make_unique<CUpdateCheck>(CUpdateCheck::Host{
        .queue_prompt = [this](auto show) { BeginPopupSource(), ShowOrQueuePopup(show, kUpdatePriority, false); },
        .on_forced = [this] { empty_box_tip_->SetTextId(L"STRID_MAINFRAME_FOREUPDATE_TIP"); },
    });
    news_ = std::make_unique<CHomeNews>(CHomeNews::Host{
        .queue = [this](auto show) { ShowOrQueuePopup(show, kNewsPriority, true); },
        .finish = [this] { FinishPopupSource(); },
    });
}

CMainFramePopWnd::~CMainFramePopWnd() = default;

bool CMainFramePopWnd::RegisterInterfaces()
{
    if (!CMainFrameBaseAndInit::RegisterInterfaces())
        return false;
    WhenAnnounced(*this, EVENT_ID_MAIN_WINDOW_RESTORED, [this] { OnMainShown(); });
    return true;
}

bool CMainFramePopWnd::StartServices()
{
    if (!CMainFrameBaseAndInit::StartServices())
        return false;
    if (IsNetInitDone())
        SchedulePopupChecks();
    return true;
}

void CMainFramePopWnd::InitWnd_NeedNet()
{
    CMainFrameBaseAndInit::InitWnd_NeedNet();
    SchedulePopupChecks();
}

void CMainFramePopWnd::SchedulePopupChecks()
{
    BeginPopupSource(); // of the news
    RunLater(2s, [this] { update_->CheckUpdate(); });
    RunLater(4s, [this] { news_->QueryNews(); });
}

// The other pop-ups wait for the answer about the news, and follow when there are none.
void CMainFramePopWnd::OnMainShown()
{
    if (!news_->WasQueried())
        return ShowAndSaveNews();
    BeginPopupSource();
    news_->QueryNews();
}

// ---- What may bring a pop-up

void CMainFramePopWnd::ShowAndSaveNews()
{
    BeginPopupSource();
    news_->ShowAndSaveNews();
}

void CMainFramePopWnd::OnServerCode(const std::string& code)
{
    if (nbase::ThreadManager::QueryThreadId() == uthread::UI)
        HandleServerCode(code);
    else
        RunLater(0ms, [this, code] { HandleServerCode(code); });
}

void CMainFramePopWnd::HandleServerCode(const std::string& code)
{
    LOG(INFO) << "CMainFramePopWnd::HandleServerCode get server code : " << code;
    if (code == "A0802")
        update_->CheckUpdate();
}

// ---- The queue

void CMainFramePopWnd::ShowOrQueuePopup(std::function<void()> show, int priority, bool exclusive)
{
    if (queue_.IsIdle() && MayInterrupt(GetHWND()))
        return ShowUninvited(GetHWND(), std::move(show));
    queue_.Add(priority, {std::move(show), exclusive});
    FinishPopupSource();
}

void CMainFramePopWnd::FinishPopupSource()
{
    queue_.EndSource();
    ShowNextPopup();
}

// It leaves the queue only at the moment when it shows: until then a more important one may come.
void CMainFramePopWnd::ShowNextPopup()
{
    const auto show = [this] {
        const auto next = queue_.TakeNext();
        if (!next)
            return;
        ShowNextPopup(); // in case that this one raises no cover
        next->show();
    };
    next_popup_.Cancel();
    if (!queue_.IsEmpty())
        RunLater(0ms, [this, wait = next_popup_.ToWeakCallback(show)] { ShowUninvited(GetHWND(), wait); });
}

// ---- The cover

bool CMainFramePopWnd::ShowObscureCoverWindow(bool show_next_on_hide)
{
    if (!queue_.IsCovered() && (IsExiting() || !CreateCover()))
        return false;
    if (queue_.Cover(show_next_on_hide) != CPopupQueue::Change::First)
        return true;
    cover_->LieOver(GetHWND());
    cover_->SetCoveredWindow(nullptr);
    return true;
}

bool CMainFramePopWnd::CreateCover()
{
    if (cover_)
        return true;
    auto* cover = new CNothingWindow(CNothingWindow::MainCover);
    CreateWindowLogged(*cover, GetHWND(), L"ZQClientObscureCoverWindow", kPopupParentStyle,
                       "CMainFramePopWnd::ShowObscureCoverWindow");
    cover_ = cover;
    return cover_;
}

void CMainFramePopWnd::HideObscureCoverWindow()
{
    if (queue_.Uncover() != CPopupQueue::Change::Last)
        return;
    popup_window_ = nullptr;
    platform::ShowWindow(GetObscureCoverHwnd(), SW_HIDE);
    if (queue_.TakePermission())
        ShowNextPopup();
}

HWND CMainFramePopWnd::GetObscureCoverHwnd()
{
    return cover_ ? cover_->GetHWND() : nullptr;
}

void CMainFramePopWnd::SetObscureCoverOwner(HWND window)
{
    if (cover_)
        cover_->SetCoveredWindow(window);
}

// ---- A window over the cover

int CMainFramePopWnd::DoModalWithObscureCover(CModalWindowImplBase* window)
{
    if (!window)
        return -1;
    CObscureCover cover;
    if (!cover)
        return -1;
    const HWND owner = cover.GetOwner();
    if (!CreateWindowLogged(*window, owner, L"SearchVIPActivityWindow", kPopupStyle,
                            "CMainFramePopWnd::DoModalWithObscureCover"))
        return -1;
    cover.SetWindow(window->GetHWND());
    window->CenterWindow();
    popup_window_ = window->GetHWND();
    return window->DoModal(owner);
}

void CMainFramePopWnd::ClosePopupWindow()
{
    if (nbase::ThreadManager::QueryThreadId() != uthread::UI)
        RunLater(0ms, [this] { ClosePopupWindow(); });
    else
        platform::PostMessage(popup_window_, WM_CLOSE, 1, 0); // "cancel"; its loop still stands on the stack
}

// ---- The loading toast

bool CMainFramePopWnd::ShowLoadingToast(bool /*show*/, std::function<void()> on_close)
{
    if (loading_toast_) {
        loading_toast_->close_callbacks.push_back(std::move(on_close));
        return true;
    }
    const bool is_under_dialog = queue_.IsCovered(); // which keeps the keyboard
    if (!IsInFront(GetHWND()) || !ShowObscureCoverWindow(false))
        return false;
    auto* toast = new CLoadingToastWindow(true, L"STRID_LOADING", std::move(on_close));
    toast->on_closed = ToWeakCallback([this] { OnLoadingToastClosed(); });
    if (!CreateWindowLogged(*toast, GetObscureCoverHwnd(), L"ZQClientLoadingToastWindow", kPopupStyle,
                            "CMainFramePopWnd::ShowLoadingToast")) {
        HideObscureCoverWindow();
        return false;
    }
    loading_toast_ = toast;
    if (!is_under_dialog)
        SetObscureCoverOwner(toast->GetHWND());
    toast->CenterWindow();
    toast->ShowWindow(true, !is_under_dialog);
    return true;
}

// The viewer has closed it. Whoever asked for it learns that after this, and may ask for a new one.
void CMainFramePopWnd::OnLoadingToastClosed()
{
    loading_toast_ = nullptr;
    queue_.Unblock();
    HideObscureCoverWindow();
}

void CMainFramePopWnd::ClearLoadingToastCallbacks()
{
    if (loading_toast_)
        loading_toast_->close_callbacks.clear();
}

void CMainFramePopWnd::CloseLoadingToast()
{
    if (!loading_toast_)
        return;
    loading_toast_->ShowWindow(false);
    loading_toast_->PostMessage(WM_CLOSE);
    loading_toast_ = nullptr;
    HideObscureCoverWindow();
}

void CMainFramePopWnd::HideLoadingToastAndShowTipToast(const std::wstring& text_id)
{
    CloseLoadingToast();
    if (!text_id.empty())
        CToastWindow::Show(GetHWND(), text_id);
}
