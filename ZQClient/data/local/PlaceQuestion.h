#pragma once

#include <chrono>
#include <functional>
#include <string>

#include "ZQClient/core/GrowingPause.h"
#include "platform/nbase/WeakCallback.h"

// "Where did the viewer stop, on whatever device?" A film asks it while it still loads, and then waits for the answer,
// but not for long. The answer is in the watch history.
//
// UI thread.
class PlaceQuestion {
public:
    // Until the service has answered; for a file, once. For nobody, or a film that is on no list, nothing is asked.
    void Ask(const std::string& content_id, bool needs_service);
    void Await(std::function<void()> then); // calls back once; at once when nothing is asked
    void Cancel();

    bool IsOpen() const { return open_.HasUsed(); }
    bool IsAnswered() const { return is_answered_; }

private:
    void AskService(bool needs_service);
    void EndIn(std::chrono::milliseconds time);
    void End();

    nbase::WeakCallbackFlag open_;
    bool is_answered_ = false;
    std::chrono::milliseconds patience_{};
    GrowingPause before_next_try_;
    std::function<void()> then_;
};
