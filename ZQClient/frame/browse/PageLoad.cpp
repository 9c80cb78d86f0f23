/*
 * Drives one load at a time: Start stores the steps in load_, Ask sends the request, and OnAnswer
 * shows the answer, tries again or ends the load. Callbacks are bound to the Load object, so
 * replacing or dropping it silences them. While an answer is handled, load_ is empty; if it is set
 * after showing, a next step has begun.
 */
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
    // A load with a toast only replaces the old one, without closing the toast that may still be
    // up from it.
    if (!steps.with_toast)
        Stop();
    asks_on_ = false;
    load_ = std::make_unique<Load>(std::move(steps), utility::time::GetAwakeTimeInMS());
    if (load_->steps.with_toast && main)
        load_->has_toast = main->ShowLoadingToast(true, load_->ToWeakCallback([this] { OnToastClosed(); }));
    Ask();
}

void CPageLoad::AskOn()
{
    asks_on_ = true;
}

void CPageLoad::Stop()
{
    asks_on_ = false;
    // Emptied before the toast is closed: should closing it report back, OnToastClosed finds no
    // load and runs no give_up.
    const std::unique_ptr<Load> load = std::move(load_);
    CMainInterface* main = load && load->has_toast ? GetMainInterface() : nullptr;
    if (main)
        main->CloseLoadingToast();
}

// The toast is gone already.
void CPageLoad::OnToastClosed()
{
    const std::unique_ptr<Load> load = std::move(load_);
    if (load && load->steps.give_up)
        load->steps.give_up();
}

void CPageLoad::Ask()
{
    const auto ask = load_->steps.ask; // may end this load
    ask(load_->ToWeakCallback([this](const std::string& answer) { OnAnswer(answer); }));
}

void CPageLoad::OnAnswer(const std::string& answer)
{
    // Showing the answer may start the next step, or destroy the page.
    const nbase::WeakFlag page = GetWeakFlag();
    std::unique_ptr<Load> load = std::move(load_);
    const Steps& steps = load->steps;
    const data::Worth worth = data::WorthOf(answer, steps.success);
    const std::optional<bool> shown = worth == data::Worth::Good ? steps.show(answer) : std::nullopt;
    // The same load goes on after AskOn, with five new seconds for the next part. The page is
    // checked first because asks_on_ is gone if showing destroyed it.
    if (!page.expired() && std::exchange(asks_on_, false)) {
        load->started = utility::time::GetAwakeTimeInMS();
        load->before_next_unasked_try.Reset();
        load_ = std::move(load);
        return Ask();
    }
    // A show that returns false has not failed: the answer was read and is not asked for again.
    const bool has_failed = !shown;
    if (has_failed)
        why_not_ = answer.empty() ? L"STRID_CHECK_NETWORK_RETRY" : data::WhyNot(answer);
    const bool is_late = utility::time::GetAwakeTimeInMS() - load->started >= kPatience;
    // A refusal ends the load at once. Otherwise a failure after 4900 ms is tried again and one
    // after 5000 ms is final, while an unasked load has no such limit and waits between 200 ms and
    // 30 s.
    if (has_failed && worth != data::Worth::Refused && (!is_late || steps.is_unasked)) {
        load_ = std::move(load);
        nbase::PostDelayedTaskToThread(uthread::UI, load_->ToWeakCallback([this] { Ask(); }),
                                       steps.is_unasked ? load_->before_next_unasked_try.Next() : kBeforeNextTry);
        return;
    }
    CMainInterface* main = GetMainInterface();
    if (shown && !page.expired() && load_) {
        // The next step has taken the toast over if it wanted one; if not, nobody else would close
        // it.
        if (main && load->has_toast && !load_->has_toast)
            main->CloseLoadingToast();
        return;
    }
    if (has_failed && steps.fail)
        steps.fail();

    if (main && has_failed && steps.announce_newest)
        main->DropLastRefreshRecord();
    if (!main || !load->has_toast)
        return;
    // The tip stays empty after a plain success, and also when fail exists, as that has spoken
    // already.
    const bool is_shown = shown.value_or(false);
    const wchar_t* tip = L"";
    if (is_shown && steps.announce_newest)
        tip = L"STRID_CUR_IS_NEWEST";
    else if (!is_shown && !steps.fail)
        tip = data::WhyNot(answer);
    main->HideLoadingToastAndShowTipToast(tip);
}
