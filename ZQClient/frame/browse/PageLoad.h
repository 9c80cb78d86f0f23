#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/nbase/WeakCallback.h"

// One load of a page, the same for every page: ask the service, try again for five seconds, show what came or say that
// nothing did. It looks after the loading toast too.
//
//     load_.Start({.ask = [token](auto answer) { CDataCenter::GetInstance().RequestMyReserveList(token, answer); },
//                  .show = [this](const std::string& answer) { return Fill(answer); },
//                  .fail = [this] { ShowFailure(); },
//                  .with_toast = true});
//
// Only the load started last counts: what an earlier one asked for is dropped when it comes. UI thread.
class CPageLoad {
public:
    using Answer = std::function<void(const std::string& answer)>;

    struct Steps {
        std::function<void(Answer answer)> ask;              // sends the request
        std::function<bool(const std::string& answer)> show; // false when it held nothing to show
        // Nothing good came for five seconds, or a refusal: says so. When it is missing, a tip after the toast does.
        std::function<void()> fail;
        std::function<void()> give_up; // may be missing: the viewer closed the loading toast
        bool with_toast = false;
        bool announce_newest = false; // the viewer asked for news: says that there is nothing newer
    };

    ~CPageLoad() { Stop(); }

    void Start(Steps steps);
    void Stop(); // without a word
    bool IsRunning() const { return running_.HasUsed(); }

private:
    void Ask();
    void OnAnswer(const std::string& answer);
    void OnToastClosed();
    bool IsLate() const;

    Steps steps_;
    nbase::WeakCallbackFlag running_; // what an earlier load still waits for finds it gone
    std::uint64_t started_ = 0;
    bool has_toast_ = false;
};
