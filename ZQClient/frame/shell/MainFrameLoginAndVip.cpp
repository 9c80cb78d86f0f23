#include "ZQClient/frame/shell/MainFrameLoginAndVip.h"

#include <glog/logging.h>

#include <chrono>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/account/LoginTipWindow.h"
#include "ZQClient/frame/account/LoginWindow.h"
#include "ZQClient/frame/account/SearchVIPActivityWindow.h"
#include "ZQClient/frame/notices/MessageButton.h"
#include "ZQClient/frame/vip/Membership.h"
#include "ZQClient/installer/CancelVip.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"
#include "utility/String.h"
#include "utility/Time.h"

using namespace std::chrono_literals;

using utility::time::GetAwakeTimeInMS;
using utility::time::GetTickCountInMS;

namespace {

constexpr std::uintptr_t TIMER_ID_VALIDATE_VIP = 101;
constexpr int kHalfHour = 1'800'000;
constexpr std::uint64_t kUserInfoLasts = 24 * kHalfHour;

constexpr auto kLongestSignOut = 3s;
constexpr std::uint64_t kBetweenRefreshes = 10'000;
constexpr std::uint64_t kRenewalPatience = 5000; // then the stored token has to do
constexpr int kLoginPatience = 9000;             // less than the login window has

// The account that the viewer signs in with, and its type.
std::pair<std::string, int> GetAccount(const login::UserInfo& user)
{
    const bool has_phone = !user.mobile.empty();
    if (has_phone && (user.accountType == 1 || user.email.empty()))
        return {"+" + user.countryCode + " " + user.mobile, 1};
    if (!user.email.empty())
        return {user.email, 0};
    return {{}, user.accountType};
}

// The next start finds nobody first.
void StoreNobody()
{
    login::SavedUserInfo nobody;
    CLocalData::GetInstance().LoadUser(0, nobody);
    CLocalData::GetInstance().SaveUser(nobody);
}

} // namespace

// ---- The start

CMainFrameLoginAndVip::CMainFrameLoginAndVip() : membership_(CreateMembership())
{
    AddStartStep([this](StartStep::Then then) { LoadUserInfo(std::move(then)); });
}

CMainFrameLoginAndVip::~CMainFrameLoginAndVip() = default;

login::SavedUserInfo CMainFrameLoginAndVip::LoadStoredUser()
{
    login::SavedUserInfo stored;
    if (CLocalData::GetInstance().LoadUser(stored))
        LOG(INFO) << "CMainFrameLoginAndVip::LoadUserInfo load database user info.";
    vip_recharge_ = stored.vipRechargeContinueInfo;
    vip_discount_ = stored.vipLocalDiscountInfo;
    WithViewer([&](Viewer& viewer) { viewer.stored = stored; });
    return stored;
}

void CMainFrameLoginAndVip::LoadUserInfo(StartStep::Then then)
{
    const login::SavedUserInfo stored = LoadStoredUser();
    if (stored.token.empty())
        return then(true);

    if (first_renewal_ == 0)
        first_renewal_ = GetAwakeTimeInMS();
    const CDataCenter::AnswerCallback on_answer = ToWeakCallback([this, then](const std::string& answer) {
        OnTokenRefreshed(answer);
        then(!answer.empty() || GetAwakeTimeInMS() - first_renewal_ >= kRenewalPatience);
    });
    CDataCenter::GetInstance().RequestRefreshToken(stored.token, [on_answer](const std::string& answer) {
        nbase::PostTaskToThread(uthread::UI, [on_answer, answer] { on_answer(answer); });
    });
}

void CMainFrameLoginAndVip::OnTokenRefreshed(const std::string& answer)
{
    const std::string token = login::refresh_token::ParseRefreshToken(answer);
    // The old token may be spent. After a passing fault of the service it is tried as it is.
    if (token.empty() && !login::check_token::IsTokenInvalid(answer))
        return;
    WithViewer([&](Viewer& viewer) { viewer.stored.token = token; });
    CLocalData::GetInstance().ResetUserToken(GetSavedUserInfo().userId, token);
}

bool CMainFrameLoginAndVip::InitControls()
{
    if (!CMainFramePopWnd::InitControls())
        return false;
    AttachNetGate(main_message_btn_, ui::EventType::Click);
    AttachNetGate(main_message_btn_, ui::EventType::MouseHover);
    messages_ = std::make_unique<CMessageButton>(*main_message_btn_);
    if (auto* vip_button = dynamic_cast<ui::Button*>(FindControl(L"vip_recharge_btn"))) {
        AttachNetGate(vip_button, ui::EventType::Click);
        AttachNetGate(vip_button, ui::EventType::MouseHover);
        membership_->AttachButton(*vip_button);
    }
    main_login_btn_ = dynamic_cast<ui::Button*>(FindControl(L"main_login_btn"));
    if (main_login_btn_) {
        AttachNetGate(main_login_btn_, ui::EventType::Click);
        WhenClicked(*main_login_btn_, [this] { Login(nullptr, nullptr); });
        When(*main_login_btn_, ui::EventType::MouseHover, [this] { ShowLoginTipWindow(); });
    }
    return true;
}

bool CMainFrameLoginAndVip::RegisterInterfaces()
{
    if (!CMainFramePopWnd::RegisterInterfaces())
        return false;
    CEventBus::Instance().AddListener(EVENT_ID_LOGIN_WINDOW_SUCCEEDED, ToWeakCallback([this](void* value) {
                                          if (value)
                                              OnLoginWindowSucceeded(*static_cast<const login::LoginInfo*>(value));
                                          return value != nullptr;
                                      }));
    WhenAnnounced(*this, EVENT_ID_LOGIN_WINDOW_TAKEN_BACK, [this] { ForgetLogin(); });
    CEventBus::Instance().AddListener(EVENT_ID_LOGOUT, ToWeakCallback([this](void*) { return OnLogoutSucceed(); }));
    // Without the service there are still this viewer's downloads, and their places in them.
    if (GetSavedUserInfo().userId == 0)
        LoadStoredUser();
    CLocalData::GetInstance().GetWatchHistory().FollowViewer();
    return true;
}

bool CMainFrameLoginAndVip::InitWnd()
{
    if (!CMainFramePopWnd::InitWnd())
        return false;
    platform::SetTimer(GetHWND(), TIMER_ID_VALIDATE_VIP, kHalfHour);
    return true;
}

void CMainFrameLoginAndVip::InitWnd_NeedNet()
{
    if (WithViewer([](Viewer& viewer) { return viewer.stored_token = viewer.stored.token; }).empty()) {
        LOG(INFO) << "CMainFrameLoginAndVip::InitWnd_NeedNet nobody is signed in.";
        WithViewer([](Viewer& viewer) { viewer.stored = {}; });
        CLocalData::GetInstance().GetWatchHistory().FollowViewer();
        SendColdStart();
        if (first_renewal_ > 0) // there was a sign-in, and the service has refused it
            OnSignInNotRestored();
    } else {
        LOG(INFO) << "CMainFrameLoginAndVip::InitWnd_NeedNet load user token";
        RefreshViewer();
    }
    CMainFramePopWnd::InitWnd_NeedNet();
}

void CMainFrameLoginAndVip::SendColdStart()
{
    if (!std::exchange(cold_start_sent_, true))
        pingback::SendAppColdStart();
}

// ---- Who is signed in

std::string CMainFrameLoginAndVip::GetToken()
{
    return WithViewer([](const Viewer& viewer) { return viewer.token; });
}

std::string CMainFrameLoginAndVip::GetStoredToken()
{
    return WithViewer([](const Viewer& viewer) { return viewer.stored_token; });
}

std::string CMainFrameLoginAndVip::GetOwnToken()
{
    return IsLoggedIn() ? GetToken() : GetStoredToken();
}

bool CMainFrameLoginAndVip::IsVip()
{
    return GetUserInfo().userVipInfo.IsMember();
}

login::UserInfo CMainFrameLoginAndVip::GetUserInfo()
{
    return WithViewer([](const Viewer& viewer) { return viewer.user; });
}

login::SavedUserInfo CMainFrameLoginAndVip::GetSavedUserInfo()
{
    return WithViewer([](const Viewer& viewer) { return viewer.stored; });
}

void CMainFrameLoginAndVip::RefreshUserInfo(bool force, int retry_window_ms)
{
    const std::uint64_t now = GetTickCountInMS();
    if (!force && last_refresh_ && now - last_refresh_ < kBetweenRefreshes)
        return;
    // A sign-in that could not be restored for want of an answer is restored now.
    const std::string token = GetOwnToken();
    if (token.empty() || sign_out_.HasUsed() || (!IsLoggedIn() && IsLoginWindowVisible()))
        return;
    last_refresh_ = now;
    LOG(INFO) << "CMainFrameLoginAndVip::RequestAutoLoginUserInfo start auto login.";
    RequestUserInfo(token, GetAwakeTimeInMS() + retry_window_ms,
                    [this, token](const std::string& answer) { OnAutoLoginUserInfoResponse(token, answer); });
}

void CMainFrameLoginAndVip::OnRefused()
{
    const std::uint64_t now = GetTickCountInMS();
    if (!IsLoggedIn() || question_.HasUsed() || (last_refusal_ && now - last_refusal_ < kBetweenRefreshes))
        return;
    last_refusal_ = now;
    RefreshViewer();
}

void CMainFrameLoginAndVip::RequestUserInfo(const std::string& token, std::uint64_t until,
                                            std::function<void(const std::string& answer)> then)
{
    question_.Cancel();
    const auto ask_again = question_.ToWeakCallback([=, this] { RequestUserInfo(token, until, then); });
    CDataCenter::GetInstance().RequestUserInfo(token, question_.ToWeakCallback([=, this](const std::string& answer) {
        const data::Worth worth = data::WorthOf(answer);
        const bool is_missing =
            worth == data::Worth::Missing ||
            (worth == data::Worth::Good && login::login_parser::ParsePersonalInfo(answer).userId == 0);
        if (const std::uint64_t now = GetAwakeTimeInMS(); is_missing && now < until)
            return nbase::PostDelayedTaskToThread(
                uthread::UI, ask_again, std::min(before_next_try_.Next(), std::chrono::milliseconds(until - now)));
        question_.Cancel();
        if (!is_missing) {
            before_next_try_.Reset();
            before_later_try_.Reset();
        }
        SetUserInfoReachable(!is_missing);
        then(answer);
    }));
}

void CMainFrameLoginAndVip::OnAutoLoginUserInfoResponse(const std::string& token, const std::string& answer)
{
    if (const login::UserInfo user = login::login_parser::ParsePersonalInfo(answer); user.userId)
        return TakeUser(token, user, IsLoggedIn() ? GetUserInfo().accountType : GetSavedUserInfo().accountType);
    SendColdStart();
    if (!login::check_token::IsTokenInvalid(answer)) { // a passing fault signs nobody out, or in
        LOG(ERROR) << "CMainFrameLoginAndVip::OnAutoLoginUserInfoResponse auto login get user info empty, maybe "
                      "network is invalid.";
        if (is_user_info_unreachable_ && !IsLoggedIn()) {
            later_try_.Cancel(); // many things ask, and each would go on by itself
            nbase::PostDelayedTaskToThread(uthread::UI,
                                           later_try_.ToWeakCallback([this] { RefreshUserInfo(false, 0); }),
                                           before_later_try_.Next());
        }
        return;
    }
    LOG(ERROR) << "CMainFrameLoginAndVip::OnAutoLoginUserInfoResponse auto login get user info indicates expired.";
    if (IsLoggedIn())
        return OnSignInEnded();
    SetNobody();
    OnSignInNotRestored();
}

void CMainFrameLoginAndVip::TakeUser(const std::string& token, login::UserInfo user, int account_type)
{
    const bool request_vip = last_login_.userId != GetUserInfo().userId;
    if (GetUserInfo().userId != user.userId) { // with each film the service tells again who is signed in
        CZQClientEnvManager::GetInstance().ChangeSettings(
            [](auto& settings) { settings.user.vip_last_refresh_time = utility::time::GetTimeStringNow(); });
    }
    user.accountType = account_type;
    SetViewer(token, user);
    UpdateLoginButton();
    SendColdStart();
    DoLoginSucceed(request_vip);
}

void CMainFrameLoginAndVip::SetNobody()
{
    question_.Cancel();
    last_refusal_ = 0; // the next one is of another sign-in
    last_login_ = {};
    WithViewer([](Viewer& viewer) {
        viewer.stored_token.clear();
        viewer.stored = {}; // whoever comes next has other downloads
    });
    SetViewer({}, {});
    CLocalData::GetInstance().GetWatchHistory().FollowViewer(); // also when nobody was signed in yet
    UpdateLoginButton();
}

void CMainFrameLoginAndVip::SetViewer(const std::string& token, const login::UserInfo& user)
{
    const login::UserInfo before = WithViewer([&](Viewer& viewer) {
        viewer.token = token;
        return std::exchange(viewer.user, user);
    });
    ViewerChange change{before, user};
    if (before != user)
        CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change);
}

void CMainFrameLoginAndVip::SetUserInfoReachable(bool reachable)
{
    is_user_info_unreachable_ = !reachable;
    CEventBus::Instance().NotifyNumber(EVENT_ID_USER_INFO_UNREACHABLE, !reachable);
}

// ---- Signing in

bool CMainFrameLoginAndVip::Login(HWND parent, CModalParentWindow* owner)
{
    HideLoginTipWindow();
    if (IsLoggedIn()) {
        RefreshViewer();
        return ShowChannelPage(PERSONAL_PAGE_ID);
    }
    if (login_window_ && platform::IsWindowVisible(login_window_->GetHWND())) // with what was typed
        return platform::SetForegroundWindow(login_window_->GetHWND()), true;
    return OpenLoginWindow(!parent && owner ? owner->GetParentHWND() : parent, {}, nullptr);
}

bool CMainFrameLoginAndVip::OpenLoginWindow(HWND over, const std::wstring& reason_id, std::function<void()> then)
{
    CloseLoginWindow();
    auto* window = new CLoginWindow(reason_id);
    const CDialogWindow::OnResult on_closed = ToWeakCallback([this, then](int result) {
        if (result != CDialogWindow::Accepted) {
            uninstaller_cancel_vip_ = false;
            ForgetLogin();
            RefreshViewer();
        }
        if (then)
            then();
    });
    if (!window->ShowFor(over, on_closed))
        return false;
    login_window_ = window;
    question_.Cancel();
    return true;
}

// Also while it is minimised with its owner: a phone may confirm the code then.
bool CMainFrameLoginAndVip::IsLoginWindowVisible(bool reserved)
{
    return !reserved && login_window_ && !login_window_->HasEnded();
}

void CMainFrameLoginAndVip::CloseLoginWindow()
{
    if (login_window_)
        login_window_->End(CDialogWindow::Cancelled);
}

void CMainFrameLoginAndVip::Exit()
{
    CloseLoginWindow();
    CMainFramePopWnd::Exit();
}

void CMainFrameLoginAndVip::OnLoginWindowSucceeded(const login::LoginInfo& info)
{
    last_login_ = info;
    before_next_try_.Reset();
    RequestUserInfo(info.token, GetAwakeTimeInMS() + kLoginPatience,
                    [this](const std::string& answer) { OnUserInfoResponse(answer); });
}

// Whoever has given up, or has turned to another account, is not signed in a moment later.
void CMainFrameLoginAndVip::ForgetLogin()
{
    if (!std::exchange(last_login_, {}).token.empty())
        question_.Cancel();
}

void CMainFrameLoginAndVip::OnUserInfoResponse(const std::string& answer)
{
    const login::UserInfo user = login::login_parser::ParsePersonalInfo(answer);
    if (user.userId == 0) {
        LOG(ERROR) << "CMainFrameLoginAndVip::OnUserInfoResponse get user info "
                   << (answer.empty() ? "return empty." : "parsed failed.");
        last_login_ = {};
        UpdateLoginButton();
        std::string announced = answer;
        CEventBus::Instance().Notify(EVENT_ID_USER_INFO_UPDATED, &announced);
        return;
    }
    WithViewer([](Viewer& viewer) { viewer.stored_token.clear(); });
    vip_recharge_ = {};
    vip_discount_ = {};
    CLocalData::GetInstance().QueryUserInfo(user.userId, vip_recharge_, vip_discount_);
    TakeUser(last_login_.token, user, last_login_.accountType);
    pingback::SendLoginSucceeded();
}

void CMainFrameLoginAndVip::DoLoginSucceed(bool request_vip)
{
    LOG(INFO) << "CMainFrameLoginAndVip::DoLoginSucceed do login succeed. should request vip:"
              << uninstaller_cancel_vip_;
    if (request_vip)
        CEventBus::Instance().NotifyNumber(EVENT_ID_LOGIN_VIP_REQUESTED, 0);
    CEventBus::Instance().NotifyNumber(EVENT_ID_LOGIN_SUCCEEDED, 0);
    SaveUserInfo();

    if (uninstaller_cancel_vip_ && !cancel_vip_pending_)
        RequestUninstallerCancelVip();
}

void CMainFrameLoginAndVip::SaveUserInfo()
{
    const login::UserInfo user = GetUserInfo();
    const auto [account, account_type] = GetAccount(user);
    login::SavedUserInfo row;
    row.token = GetToken();
    row.headImgUrl = user.headImgUrl;
    row.userId = user.userId;
    row.userLevel = user.userVipInfo.vipLevel;
    row.userVipInfo = user.userVipInfo;
    row.name = utility::string::ws2s(user.nickName);
    row.account = account;
    row.accountType = account_type;
    row.vipRechargeContinueInfo = vip_recharge_;
    row.vipLocalDiscountInfo = vip_discount_;
    WithViewer([&](Viewer& viewer) { viewer.stored = row; });
    if (!CLocalData::GetInstance().SaveUser(row))
        LOG(ERROR) << "CMainFrameLoginAndVip::SaveUserInfo save user info failed.";
}

// ---- Signing out

void CMainFrameLoginAndVip::Logout(bool skip_token_save, bool reopen_login)
{
    LOG(INFO) << "CMainFrameLoginAndVip::Logout logout called.";
    if (!IsLoggedIn() || sign_out_.HasUsed())
        return;
    question_.Cancel();
    StoreNobody(); // the computer may be switched off before the service answers
    // While the service still takes its last position.
    if (CPlayerInterface* player = GetPlayerInterface())
        player->ClosePlayer();
    const std::function<void(const std::string&)> sign_out =
        sign_out_.ToWeakCallback([=, this](const std::string& answer) {
            CloseLoadingToast();
            OnLogoutResponse(answer, skip_token_save, reopen_login);
        });
    ShowLoadingToast(true, [sign_out] { sign_out({}); });
    CDataCenter::GetInstance().RequestFastLogout(GetToken(), sign_out);
    RunLater(kLongestSignOut, [sign_out] { sign_out({}); }); // who leaves the computer can't wait for a slow service
}

// Whatever the service says, the viewer is signed out here.
void CMainFrameLoginAndVip::OnLogoutResponse(const std::string& answer, bool skip_token_save, bool reopen_login)
{
    LOG(INFO) << "CMainFrameLoginAndVip::OnLogoutResponse logout result:" << (answer.empty() ? "empty" : "present");
    sign_out_.Cancel(); // or a late answer would sign out whoever comes next
    login::UserInfo user = GetUserInfo();
    if (!skip_token_save) // for the quick sign-in
        CLocalData::GetInstance().ResetUserToken(user.userId, login::login_parser::ParseLogoutInfo(answer));
    SetUserInfoReachable(true);
    // First, or its film would go into the history of whoever comes next.
    if (CPlayerInterface* player = GetPlayerInterface())
        player->ClosePlayer();
    CEventBus::Instance().Notify(EVENT_ID_LOGOUT_PRE, &user);
    CEventBus::Instance().Notify(EVENT_ID_LOGOUT, &user);
    if (reopen_login)
        Login(nullptr, nullptr);
}

// The film that goes with it comes back once the viewer has signed in again, or has chosen not to. Who signs in instead
// has a place of their own in it.
void CMainFrameLoginAndVip::OnSignInEnded()
{
    CPlayerInterface* player = GetPlayerInterface();
    const std::function<void()> watch_on = player ? player->GetWayBack() : nullptr;
    film_plays_on_.Cancel();
    if (watch_on && !IsViewerHere()) // the service is asked again then
        return ShowOnceHere(film_plays_on_.ToWeakCallback([] { RefreshViewer(); }));
    const std::uint64_t viewer = GetUserInfo().userId;
    OnLogoutResponse({}, false, false);
    if (watch_on)
        ShowAndActivate();
    ShowOnceHere(ToWeakCallback([=, this] {
        const auto then = [=, this] {
            if (watch_on && (!IsLoggedIn() || GetUserInfo().userId == viewer))
                membership_->GetPurchase().RunAfterwards(watch_on);
        };
        AskToSignInAgain(then);
    }));
}

// It ended while the client was closed. Without a word, the viewer's history and downloads would seem to be gone.
void CMainFrameLoginAndVip::OnSignInNotRestored()
{
    ShowUninvited(GetHWND(), ToWeakCallback([this] { AskToSignInAgain(nullptr); }));
}

void CMainFrameLoginAndVip::AskToSignInAgain(std::function<void()> then)
{
    if (!IsLoggedIn() && !IsLoginWindowVisible())
        OpenLoginWindow(platform::GetForegroundWindow(), L"STRID_SIGN_IN_ENDED", std::move(then));
}

bool CMainFrameLoginAndVip::OnLogoutSucceed()
{
    LOG(INFO) << "CMainFrameLoginAndVip::OnLogoutSucceed logout.";
    SetNobody();
    StoreNobody();
    WriteUninstallUserFile();
    return true;
}

// ---- The button

void CMainFrameLoginAndVip::UpdateLoginButton()
{
    if (!IsLoggedIn())
        HideLoginTipWindow();
    const std::string address = GetUserInfo().headImgUrl;
    if (std::exchange(head_address_, address) != address || address.empty())
        ShowHeadImage({});
    head_.Load(address, [this](const std::wstring& path) { ShowHeadImage(path); });
    CEventBus::Instance().NotifyNumber(EVENT_ID_LOGIN_STATE_CHANGED, IsLoggedIn());
}

void CMainFrameLoginAndVip::ShowHeadImage(const std::wstring& path)
{
    if (!main_login_btn_)
        return;
    const std::wstring general = IsLoggedIn() ? L"main/main_login_btn_login_" : L"main/main_login_btn_";
    main_login_btn_->SetStateImage(ui::kNormal, path.empty() ? general + L"normal.png" : path);
    main_login_btn_->SetStateImage(ui::kHot, path.empty() ? general + L"hot.png" : L"");
    main_login_btn_->SetAttribute(L"circleoutline", path.empty() ? L"false" : L"true");
    main_login_btn_->SetAttribute(L"borderround", path.empty() ? L"" : L"32,32");
    main_login_btn_->SetToolTipTextId(IsLoggedIn() ? L"STRID_ACCOUNT" : L"STRID_PCCENTER_LOGIN_TITLE");
}

void CMainFrameLoginAndVip::ShowLoginTipWindow()
{
    if (!IsNetInitDone() || !IsLoggedIn())
        return;
    if (!login_tip_)
        login_tip_ = new CLoginTipWindow;
    if (!login_tip_->Prepare(*main_login_btn_)) {
        LOG(ERROR) << "CMainFrameLoginAndVip::ShowLoginTipWindow Window create failed. error code:"
                   << GetLastCreateError();
        return;
    }
    constexpr const char* kSections[] = {"历史记录", "下载页", "下载页", "预约", "收藏", ""}; // by PersonalModule
    static_assert(std::size(kSections) == MODULE_COUNT);
    const int page = GetCurrentChannelId();
    if (page == SEARCH_PAGE_ID)
        login_tip_->UpdateUserInfo("搜索结果页", {}, {});
    else if (page == PERSONAL_PAGE_ID)
        login_tip_->UpdateUserInfo("个人主页", {}, kSections[GetPersonalCenterModule()]);
    else
        login_tip_->UpdateUserInfo("主页", std::to_string(page), GetPageName(page, 0));
    login_tip_->ShowUnder(*main_login_btn_);
    RefreshViewer(false); // somebody may have paid on a phone
}

void CMainFrameLoginAndVip::HideLoginTipWindow()
{
    if (login_tip_)
        login_tip_->Hide();
}

// ---- Membership and messages

std::unique_ptr<CMembership> CMainFrameLoginAndVip::CreateMembership()
{
    const auto attach = [this](HWND window, PlacePopup place) {
        AttachPopupWindow(window, std::move(place));
        PlaceBeforeShowing(window);
        LayoutAttachedPopups();
    };
    return std::make_unique<CMembership>(
        CMembership::Shell{[this] { BeginPopupSource(); }, [this] { FinishPopupSource(); }, attach}, vip_discount_);
}

bool CMainFrameLoginAndVip::StartServices()
{
    if (!CMainFramePopWnd::StartServices())
        return false;
    membership_->ScheduleDiscountNews();
    return true;
}

void CMainFrameLoginAndVip::OnMainShown()
{
    membership_->ScheduleDiscountNews();
    CMainFramePopWnd::OnMainShown();
}

LRESULT CMainFrameLoginAndVip::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_SHOWWINDOW)
        membership_->OnMainWindowShown(wParam != 0);
    return CMainFramePopWnd::HandleMessage(message, wParam, lParam);
}

bool CMainFrameLoginAndVip::GetVipRechargeContinueInfo(login::VipRechargeContinueInfo& info)
{
    info = {};
    if (!IsLoggedIn())
        return false;
    info = vip_recharge_;
    return true;
}

void CMainFrameLoginAndVip::SetVipRechargeContinueInfo(const login::VipRechargeContinueInfo& info)
{
    if (!IsLoggedIn())
        return;
    vip_recharge_ = info;
    SaveUserInfo(); // a limit for the day also holds after the next start
}

bool CMainFrameLoginAndVip::CheckPlayDiscountQuota()
{
    return membership_->CheckPlayDiscountQuota();
}

void CMainFrameLoginAndVip::CountPlayDiscountShown()
{
    membership_->CountPlayDiscountShown();
}

bool CMainFrameLoginAndVip::ShowUserMessageFullWindow(bool show)
{
    return messages_->ShowUserMessageFullWindow(show);
}

bool CMainFrameLoginAndVip::RequestZimZimVIPPayWndInfo(HWND parent, const PingbackModularClickEvent& entry,
                                                       BeforePurchase prepare, AfterPurchase on_finished,
                                                       const pay::VipDiscountGoods& discount,
                                                       const PreferentialKey& key)
{
    membership_->GetPurchase().Request({parent, entry, std::move(prepare), std::move(on_finished), discount, key});
    return false;
}

bool CMainFrameLoginAndVip::OnTimer(std::uintptr_t timer)
{
    if (timer != TIMER_ID_VALIDATE_VIP)
        return CMainFramePopWnd::OnTimer(timer);
    LOG(INFO) << "CMainFrameLoginAndVip::OnTimer On TIMER_ID_VALIDATE_VIP.";
    if (GetTickCountInMS() - last_refresh_ >= kUserInfoLasts && !IsPlayerWindowForeground()) // it may end a film
        RefreshViewer(false);
    return true;
}

void CMainFrameLoginAndVip::RequestUninstallerCancelVip()
{
    ShowNormal();
    if (!IsLoggedIn()) {
        uninstaller_cancel_vip_ = Login(nullptr, nullptr); // the request follows the sign-in
        return;
    }
    cancel_vip_pending_ = true;
    uninstaller_cancel_vip_ = false;
    CDataCenter::GetInstance().RequestUninstallCancel(
        GetToken(), installer::BuildUninstallCancelVIPRequest(installer::ASKED_BY_UNINSTALLER),
        ToWeakCallback([this](const std::string& answer) { OnUninstallerCancelVIPResponse(answer); }));
}

void CMainFrameLoginAndVip::OnUninstallerCancelVIPResponse(const std::string& answer)
{
    using Status = CSearchVIPActivityWindow::Status;
    cancel_vip_pending_ = false;
    uninstaller_cancel_vip_ = login::check_token::IsTokenInvalid(answer); // the request follows the next sign-in
    if (uninstaller_cancel_vip_)
        return;
    const installer::UninstallCancelVIPResult result = installer::ParseUninstallCancelVIPResponse(answer);
    Status status = Status::Success;
    if (!result.flag || result.days <= 0) {
        LOG(ERROR) << "CMainFrameLoginAndVip::OnUninstallerCancelVIPResponse "
                   << (answer.empty() ? "get empty json data." : "get no vip.");
        status = data::WorthOf(answer, "0000") == data::Worth::Missing ? Status::Unknown : Status::Received;
    }
    (new CSearchVIPActivityWindow(status, result.days, data::WhyNot(answer)))->Open(nullptr);
}
