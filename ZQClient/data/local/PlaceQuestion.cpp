/*
 * Asks the history sync where the viewer stopped, and holds one callback until the answer comes or
 * patience runs out. Ask picks the patience and sends the request, Await stores the callback and
 * starts the timer, and both the answer and the timer lead to End. Answer, timer and retries are
 * bound to the flag open_, so whichever comes first closes it and the others do nothing.
 */
#include "ZQClient/data/local/PlaceQuestion.h"

#include <utility>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "platform/nbase/WorkerThreads.h"

using namespace std::chrono_literals;

namespace {

constexpr auto kPlacePatience = 4000ms;
constexpr auto kPatienceOfFile = 1500ms;
constexpr auto kUntilAskedToSignIn = 8000ms;

} // namespace

void PlaceQuestion::Ask(const std::string& content_id, bool needs_service)
{
    Cancel();
    if (content_id.empty() || !IsViewerSignedIn())
        return;
    patience_ = needs_service ? kPlacePatience : kPatienceOfFile;
    before_next_try_.Reset();
    AskService(needs_service);
}

void PlaceQuestion::AskService(bool needs_service)
{
    history::Sync(open_.ToWeakCallback([=, this](const std::string& answer) {
        if (login::check_token::IsTokenInvalid(answer)) { // who is asked to sign in again has the place only then
            open_.Cancel();
            // Cancel voids the shorter timer if one runs. EndIn uses the flag again, so an Await
            // that comes later still finds the question open and waits the 8000 ms.
            EndIn(patience_ = kUntilAskedToSignIn);
        } else if (data::WorthOf(answer) == data::Worth::Missing && needs_service) {
            nbase::PostDelayedTaskToThread(uthread::UI, open_.ToWeakCallback([=, this] { AskService(needs_service); }),
                                           before_next_try_.Next()); // the network may come back from a sleep
        } else {
            is_answered_ = true;
            End();
        }
    }));
}

void PlaceQuestion::Await(std::function<void()> then)
{
    then_ = std::move(then);
    // An answer that came before Await has closed the flag, so the callback then runs inside this
    // call.
    IsOpen() ? EndIn(patience_) : End();
}

void PlaceQuestion::EndIn(std::chrono::milliseconds time)
{
    nbase::PostDelayedTaskToThread(uthread::UI, open_.ToWeakCallback([this] { End(); }), time);
}

void PlaceQuestion::End()
{
    open_.Cancel();
    // The member is emptied before the call, so the callback may itself Ask and Await again.
    if (const auto then = std::exchange(then_, nullptr))
        then();
}

void PlaceQuestion::Cancel()
{
    open_.Cancel();
    then_ = nullptr;
    is_answered_ = false;
}
