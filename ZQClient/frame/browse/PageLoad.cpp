#include "ZQClient/frame/browse/PageLoad.h"

#include <chrono>
#include <utility>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/data/json/Answer.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Time.h"

using namespace std::chrono_literals;

namespace {

constexpr std::uint64_t kPatience = 5000; // milliseconds
constexpr auto kBeforeNextTry = 200ms;

} // namespace

void CPageLoad::Start(Steps steps)
{
    CMainInterface* main = GetMainInterface();
    if (!steps.with_toast)
        Stop();
    running_.Cancel();
    steps_ = std::move(steps);
    started_ = utility::time::GetTickCountInMS();
    if (steps_.with_toast && main)
        has_toast_ = main->ShowLoadingToast(true, running_.ToWeakCallback([this] { OnToastClosed(); }));
    Ask();
}

void CPageLoad::Stop()
{
    running_.Cancel();
    steps_ = {};
    CMainInterface* main = std::exchange(has_toast_, false) ? GetMainInterface() : nullptr;
    if (main)
        main->CloseLoadingToast();
}

// The toast is gone already.
void CPageLoad::OnToastClosed()
{
    has_toast_ = false;
    const auto give_up = std::move(steps_.give_up);
    Stop();
    if (give_up)
        give_up();
}

void CPageLoad::Ask()
{
    const auto ask = steps_.ask; // may end this load
    ask(running_.ToWeakCallback([this](const std::string& answer) { OnAnswer(answer); }));
}

bool CPageLoad::IsLate() const
{
    return utility::time::GetTickCountInMS() - started_ >= kPatience;
}

void CPageLoad::OnAnswer(const std::string& answer)
{
    const data::Worth worth = data::WorthOf(answer);
    if (worth == data::Worth::Missing && !IsLate()) {
        nbase::PostDelayedTaskToThread(uthread::UI, running_.ToWeakCallback([this] { Ask(); }), kBeforeNextTry);
        return;
    }

    // Showing the answer may start the next load, or destroy the page.
    running_.Cancel();
    const bool has_toast = std::exchange(has_toast_, false);
    const Steps steps = std::exchange(steps_, {});
    const bool has_failed = worth != data::Worth::Good; // it would read as an empty list
    bool is_shown = false;
    if (!has_failed)
        is_shown = steps.show(answer);
    else if (steps.fail)
        steps.fail();

    CMainInterface* main = GetMainInterface();
    if (main && has_failed && steps.announce_newest)
        main->DropLastRefreshRecord();
    if (!main || !has_toast)
        return;
    const wchar_t* tip = L"";
    if (is_shown && steps.announce_newest)
        tip = L"STRID_CUR_IS_NEWEST";
    else if (!is_shown && !steps.fail)
        tip = answer.empty() ? L"STRID_NETWORK_FAILED" : L"STRID_LOGIN_ERROR_STH_FAILED";
    main->HideLoadingToastAndShowTipToast(tip);
}
