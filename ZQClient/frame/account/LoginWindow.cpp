#include "ZQClient/frame/account/LoginWindow.h"

#include <glog/logging.h>

#include <algorithm>
#include <random>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/data/search/SearchStruct.h"
#include "ZQClient/frame/account/RegisterWindow.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/windows/FieldBox.h"
#include "ZQClient/ui/windows/LoadingCover.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "uikit/core/TimerQueue.h"
#include "utility/String.h"

using utility::string::s2ws;

namespace {

constexpr int kEmailAccount = 0;
constexpr int kPhoneAccount = 1;

constexpr double kQuickLoginLasts = 15 * 24 * 3600; // seconds
constexpr unsigned kLongestWait = 10'000;           // milliseconds
constexpr unsigned kFailedTipLasts = 2000;
constexpr unsigned kResetTipLasts = 3000;

// The digits of a number as people write it; none when it holds anything else.
std::string DigitsOf(const ui::RichEdit& edit)
{
    std::string text = TypedText(edit);
    std::erase_if(text, [](char letter) { return std::string_view("+-().").find(letter) != std::string_view::npos; });
    return std::ranges::all_of(text, [](char letter) { return letter >= '0' && letter <= '9'; }) ? text : "";
}

// A stored phone account reads "+351 912555018".
std::pair<std::string, std::string> SplitPhoneAccount(const std::string& account)
{
    const std::size_t blank = account.find(' ');
    if (!account.starts_with('+') || blank == std::string::npos)
        return {};
    return {account.substr(0, blank), account.substr(blank + 1)};
}

} // namespace

CLoginWindow::CLoginWindow(std::wstring reason_id) : reason_id_(std::move(reason_id)) {}
CLoginWindow::~CLoginWindow() = default;

bool CLoginWindow::ShowFor(HWND asking, OnResult on_result)
{
    return Open(GetFamilyHead(asking), std::move(on_result));
}

void CLoginWindow::InitWindow()
{
    is_built_ = FindControls() && qr_code_.Init(GetRoot(), [this](const std::string& answer) {
        if (!HasEnded())
            SignInWith(answer, kPhoneAccount, "qrcode");
    });
    if (!is_built_)
        return;
    BindControls();
    Listen();
    back_quick_login_->SetVisible(InitQuickLoginPage());

    const bool had_phone = last_user_.accountType == kPhoneAccount;
    area_code_edit_->SetUTF8Text(had_phone ? SplitPhoneAccount(last_user_.account).first : "+");
    SetEmailMode(!had_phone);
}

bool CLoginWindow::FindControls()
{
    return FindParts(GetRoot(), {{L"main_tab", main_tab_},
                                 {L"quick_login_page", quick_login_page_},
                                 {L"quick_login_login_btn", quick_login_btn_},
                                 {L"back_quick_login", back_quick_login_},
                                 {L"email_mode", email_mode_},
                                 {L"phone_mode", phone_mode_},
                                 {L"login_email_box", email_box_},
                                 {L"phone_box", phone_box_},
                                 {L"login_email_edit", email_edit_},
                                 {L"area_code_edit", area_code_edit_},
                                 {L"phone_num_edit", phone_num_edit_},
                                 {L"password_edit", password_edit_},
                                 {L"login_failed_tip", login_failed_tip_},
                                 {L"reset_succeed_tip", reset_succeed_tip_}});
}

// The plus stands in front, on whichever side of it a click has put the caret. Some write zeros in its place.
void CLoginWindow::PutPlusFirst()
{
    std::wstring digits = s2ws(TypedText(*area_code_edit_));
    std::erase(digits, L'+');
    digits.erase(0, digits.find_first_not_of(L'0'));
    if (const std::wstring code = L"+" + digits; code != area_code_edit_->GetText())
        area_code_edit_->SetText(code);
}

void CLoginWindow::BindControls()
{
    InitForm(login_failed_tip_, {email_edit_, area_code_edit_, phone_num_edit_, password_edit_});
    BindPasswordEye(password_edit_);
    for (ui::RichEdit* edit : {email_edit_, area_code_edit_, phone_num_edit_, password_edit_})
        When(*edit, ui::EventType::TextChange, [this] { DropAttempt(); });
    When(*area_code_edit_, ui::EventType::TextChange, [this] { PutPlusFirst(); });
    for (ui::Option* mode : {email_mode_, phone_mode_}) {
        When(*mode, ui::EventType::Select, [this, mode] {
            SetEmailMode(mode == email_mode_);
            ShowPasswordPage();
        });
    }
    WhenClicked(*quick_login_btn_, [this] { OnQuickLoginBtnClicked(); });
    WhenClicked(*back_quick_login_, [this] {
        DropAttempt();
        ShowQuickLoginPage();
    });
    WhenClicked(GetRoot(), L"quick_login_other_account_btn", [this] {
        DropAttempt();
        ShowPasswordPage();
    });
    WhenClicked(GetRoot(), L"login_btn", [this] { OnLoginClicked(); });
    WhenClicked(GetRoot(), L"forgot_password", [this] { OnForgotPasswordClicked(); });
    WhenClicked(GetRoot(), L"create_account", [this] { ShowCreateAccountWindow(); });
}

void CLoginWindow::Listen()
{
    const auto listen = [this](int channel, auto listener) {
        WhenAnnounced(*this, channel, [this, listener](void* value) {
            if (!HasEnded())
                listener(value);
        });
    };
    listen(EVENT_ID_REGISTER_LOGIN_SUCCEEDED,
           [this](void* answer) { OnRegisterLoginSucceeded(*static_cast<const std::string*>(answer)); });
    listen(EVENT_ID_USER_INFO_UPDATED, [this](void* value) {
        const auto& answer = *static_cast<const std::string*>(value);
        if (data::WorthOf(answer) == data::Worth::Missing)
            SayNoConnection(data::WhyNot(answer));
        else
            OnUserInfoFailed();
    });
    listen(EVENT_ID_LOGIN_SUCCEEDED, [this](void*) {
        HideCoverWnd();
        End(Accepted);
    });
    listen(EVENT_ID_HOT_SEARCH_LOADED, [this](void*) { SetQuickLoginPoster(); });
}

void CLoginWindow::OnOpened()
{
    ReportPageView();
    if (!is_built_)
        return;
    if (back_quick_login_->IsOwnVisible())
        ShowQuickLoginPage();
    else
        ShowPasswordPage();
    if (!reason_id_.empty())
        Complain(nullptr, reason_id_);
}

void CLoginWindow::ReportPageView()
{
    PingbackPageEvent event(PINGBACK_PAGE_VIEW);
    event.pageName = "登录页";
    pingback::SendPage(event);
}

void CLoginWindow::Submit()
{
    if (quick_login_page_->IsVisible())
        OnQuickLoginBtnClicked();
    else
        OnLoginClicked();
}

// ---- As the last viewer

bool CLoginWindow::InitQuickLoginPage()
{
    if (!CLocalData::GetInstance().LoadQuickLoginUser(last_user_) || last_user_.token.empty() ||
        last_user_.name.empty() || last_user_.account.empty())
        return false;
    std::tm saved = last_user_.timestamp;
    saved.tm_isdst = -1;
    if (std::difftime(std::time(nullptr), std::mktime(&saved)) > kQuickLoginLasts) {
        if (!IsViewerUnknown()) // theirs may still be good
            CLocalData::GetInstance().ResetUserToken(last_user_.userId, {});
        return false;
    }

    ui::Label* name = nullptr;
    ui::Label* account = nullptr;
    ui::Control* head = nullptr;
    if (!FindParts(GetRoot(),
                   {{L"quick_login_name", name}, {L"quick_login_account", account}, {L"quick_login_head", head}}))
        return false;
    name->SetUTF8Text(last_user_.name);
    account->SetText(KeepLeftToRight(s2ws(last_user_.account)));
    head_.Show(*head, last_user_.headImgUrl);
    main_tab_->SelectItem(quick_login_page_);
    SetQuickLoginPoster();
    return true;
}

void CLoginWindow::SetQuickLoginPoster()
{
    CMainInterface* main = GetMainInterface();
    ui::Control* poster = nullptr;
    ui::Control* stand_by = nullptr;
    if (has_chosen_poster_ || !main || main->GetHotSearchList().empty() || !quick_login_page_->IsVisible() ||
        !FindParts(GetRoot(), {{L"quick_login_poster", poster}, {L"quick_login_default_poster_image", stand_by}}))
        return;
    has_chosen_poster_ = true;
    const auto& titles = main->GetHotSearchList();
    const std::string& url = titles[std::random_device()() % titles.size()].coverVerticalUrl;
    poster_.Load(url + BuildImageThumbnailSuffix("jpg", 700, 908), PictureCachePath(url, "QL_"),
                 [poster, stand_by](const std::wstring& path) {
                     poster->SetBkImage(path);
                     stand_by->SetVisible(false);
                 });
}

void CLoginWindow::ShowQuickLoginPage()
{
    qr_code_.Stop();
    main_tab_->SelectItem(quick_login_page_);
    quick_login_btn_->SetFocus();
}

void CLoginWindow::OnQuickLoginBtnClicked()
{
    ShowCoverWnd();
    CDataCenter::GetInstance().RequestFastLogin(last_user_.token,
                                                attempt_.ToWeakCallback(AnswerTo(&CLoginWindow::OnQuickLoginResponse)));
}

void CLoginWindow::OnQuickLoginResponse(const std::string& answer)
{
    if (!login::JudgeFormAnswer("CLoginWindow::OnQuickLoginResponse login use token", answer).good) {
        if (data::WorthOf(answer) == data::Worth::Missing)
            return SayNoConnection(data::WhyNot(answer));
        if (login::check_token::IsTokenInvalid(answer)) // it is not offered again
            CLocalData::GetInstance().ResetUserToken(last_user_.userId, {});
        return GiveUpQuickLogin();
    }
    Announce(
        {last_user_.userId, s2ws(last_user_.name), last_user_.headImgUrl, last_user_.token, last_user_.accountType});
}

// Only the password is left to type.
void CLoginWindow::GiveUpQuickLogin()
{
    HideCoverWnd();
    back_quick_login_->SetVisible(false);
    const bool had_phone = last_user_.accountType == kPhoneAccount;
    ui::RichEdit* account = had_phone ? phone_num_edit_ : email_edit_;
    if (account->GetTextLength() == 0)
        account->SetUTF8Text(had_phone ? SplitPhoneAccount(last_user_.account).second : last_user_.account);
    CToastWindow::Show(GetHWND(), L"STRID_QUICK_LOGIN_ERROR_LOGIN_FAILED");
    ShowPasswordPage();
}

// ---- With a password

void CLoginWindow::ShowPasswordPage()
{
    main_tab_->SelectItem(std::wstring(L"password_login_page"));
    if (!qr_code_.IsRunning())
        qr_code_.RequestLoginQrCode();

    ui::RichEdit* first_empty = GetAccountEdit()->GetTextLength() == 0 ? GetAccountEdit() : password_edit_;
    if (phone_mode_->IsSelected() && DigitsOf(*area_code_edit_).empty())
        first_empty = area_code_edit_;
    first_empty->SetFocus();
    first_empty->SetSel(first_empty->GetTextLength(), -1);
}

void CLoginWindow::SetEmailMode(bool is_email)
{
    (is_email ? email_mode_ : phone_mode_)->Selected(true);
    email_box_->SetVisible(is_email);
    phone_box_->SetVisible(!is_email);
    ClearComplaint();
}

ui::RichEdit* CLoginWindow::GetAccountEdit() const
{
    return email_mode_->IsSelected() ? email_edit_ : phone_num_edit_;
}

AccountRecord CLoginWindow::GetAccount() const
{
    if (email_mode_->IsSelected())
        return {.type = AccountRecord::Email, .account = TypedText(*email_edit_)};
    return {
        .type = AccountRecord::Phone, .account = DigitsOf(*phone_num_edit_), .area_code = DigitsOf(*area_code_edit_)};
}

bool CLoginWindow::CheckAccount()
{
    failed_tip_timer_.Cancel();
    ClearComplaint();
    const AccountRecord account = GetAccount();
    if (account.type == AccountRecord::Email)
        return CheckEmailFormat(email_edit_);
    if (account.area_code.empty())
        return Complain(area_code_edit_, L"STRID_LOGIN_ERROR_TIP_WRONG_AREA_CODE");
    return !account.account.empty() || Complain(phone_num_edit_, L"STRID_LOGIN_ERROR_TIP_WRONG_PHONE_FORMAT");
}

void CLoginWindow::OnLoginClicked()
{
    if (!CheckAccount())
        return;
    if (password_edit_->GetTextLength() == 0) {
        Complain(password_edit_, L"STRID_LOGIN_ERROR_TIP_NO_PASSWD");
        return;
    }
    const AccountRecord account = GetAccount();
    ShowCoverWnd();
    CDataCenter::GetInstance().RequestLogin(account.type == AccountRecord::Email, account.account,
                                            password_edit_->GetUTF8Text(), account.area_code,
                                            attempt_.ToWeakCallback([this, account](const std::string& answer) {
                                                if (!HasEnded())
                                                    OnLoginResponse(answer, account);
                                            }));
}

void CLoginWindow::OnLoginResponse(const std::string& text, const AccountRecord& account)
{
    const login::FormAnswer answer = login::JudgeFormAnswer("CLoginWindow::OnLoginResponse", text);
    if (!answer.good)
        return ShowLoginFailedTip(answer);
    if (account.type == AccountRecord::Email)
        return SignInWith(text, kEmailAccount, "email");
    CZQClientEnvManager::GetInstance().area_code = account.area_code;
    SignInWith(text, kPhoneAccount, "mobile");
}

// The warning line stays until something is typed.
void CLoginWindow::ShowLoginFailedTip(const login::FormAnswer& answer)
{
    HideCoverWnd();
    ComplainOf(answer, password_edit_);
    failed_tip_timer_.Cancel();
    ui::TimerQueue::Instance()->AddTimer(
        failed_tip_timer_.GetWeakFlag(), [this] { login_failed_tip_->SetVisible(false); }, kFailedTipLasts);
}

// ---- The windows over this one

void CLoginWindow::OnForgotPasswordClicked()
{
    if (!CheckAccount())
        return;
    ShowCoverWnd();
    const AccountRecord account = GetAccount();
    const auto then = AnswerTo(&CLoginWindow::OnCheckAccountResponse);
    if (account.type == AccountRecord::Email)
        CDataCenter::GetInstance().RequestRegisterCheck(account.account, then);
    else
        CDataCenter::GetInstance().RequestMobileCheck(account.account, account.area_code, then);
}

void CLoginWindow::OnCheckAccountResponse(const std::string& text)
{
    if (!loading_cover_) // too late: the viewer was told, and may be doing something else
        return;
    HideCoverWnd();
    bool has_account = false;
    const login::FormAnswer answer =
        login::ParseAccountCheck("CLoginWindow::OnCheckAccountResponse", text, has_account);
    if (!answer.good)
        ComplainOf(answer, GetAccountEdit());
    else if (!has_account)
        Complain(GetAccountEdit(), L"STRID_LOGIN_ERROR_TIP_NO_ACCOUNT");
    else
        ShowVerifyCodeWindow();
}

void CLoginWindow::ShowVerifyCodeWindow()
{
    auto* window = new CResetPasswdWindow;
    window->SetAccountInfo(GetAccount());
    const OnResult on_closed = ToWeakCallback([this](int result) {
        if (result != Accepted)
            return;
        password_edit_->SetText({});
        password_edit_->SetFocus();
        reset_succeed_tip_->SetVisible(true);
        ui::TimerQueue::Instance()->AddTimer(
            GetWeakFlag(), [this] { reset_succeed_tip_->SetVisible(false); }, kResetTipLasts);
    });
    window->Open(GetHWND(), on_closed, {.name = L"ZQClientResetPasswdWindow"});
}

void CLoginWindow::ShowCreateAccountWindow()
{
    ClearComplaint();
    DropAttempt();
    (new CRegisterWindow)->Open(GetHWND(), {}, {.name = L"ZQClientRegisterAccountWindow"});
}

void CLoginWindow::OnRegisterLoginSucceeded(const std::string& answer)
{
    qr_code_.Stop();
    SignInWith(answer, kEmailAccount, "email");
}

// ---- Every way

void CLoginWindow::SignInWith(const std::string& answer, int account_type, const char* login_type)
{
    login::LoginInfo info = login::login_parser::ParseLoginInfo(answer);
    if (info.token.empty())
        return OnUserInfoFailed();
    info.accountType = account_type;
    CZQClientEnvManager::GetInstance().login_type = login_type;
    Announce(std::move(info));
}

void CLoginWindow::Announce(login::LoginInfo info)
{
    ShowCoverWnd();
    is_announced_ = true;
    CEventBus::Instance().Notify(EVENT_ID_LOGIN_WINDOW_SUCCEEDED, &info);
}

// The service may answer after the viewer has turned to another account, who would then see the first one signed in.
void CLoginWindow::DropAttempt()
{
    attempt_.Cancel();
    if (std::exchange(is_announced_, false))
        CEventBus::Instance().Notify(EVENT_ID_LOGIN_WINDOW_TAKEN_BACK);
}

void CLoginWindow::OnUserInfoFailed()
{
    if (quick_login_page_->IsVisible())
        return GiveUpQuickLogin();
    HideCoverWnd();
    ShowPasswordPage();
    Complain(nullptr, L"STRID_LOGIN_ERROR_STH_FAILED");
}

void CLoginWindow::ShowCoverWnd()
{
    if (loading_cover_)
        return;
    loading_cover_ = std::make_unique<CLoadingCover>(GetHWND(), nullptr, L"");
    // The request goes on, and its answer still counts.
    ui::TimerQueue::Instance()->AddTimer(
        loading_timeout_.GetWeakFlag(), [this] { SayNoConnection(); }, kLongestWait);
}

void CLoginWindow::SayNoConnection(const wchar_t* text_id)
{
    HideCoverWnd();
    if (quick_login_page_->IsVisible()) {
        CToastWindow::Show(GetHWND(), text_id);
        return;
    }
    if (!qr_code_.IsRunning()) // the one that shows is spent
        qr_code_.RequestLoginQrCode();
    Complain(nullptr, text_id);
}

void CLoginWindow::HideCoverWnd()
{
    loading_timeout_.Cancel();
    loading_cover_.reset();
}
