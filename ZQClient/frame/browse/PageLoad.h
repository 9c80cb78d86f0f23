#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>

#include "ZQClient/core/GrowingPause.h"
#include "platform/nbase/WeakCallback.h"

// One load of a page, the same for every page: ask the service, try again for five seconds, show what came or say that
// nothing did. What nobody waits for is asked for ever less, until it comes. It looks after the loading toast too.
//
//     load_.Start({.ask = [token](auto answer) { CDataCenter::GetInstance().RequestMyReserveList(token, answer); },
//                  .show = WhatIsReadBy(ParseList, [this](const auto& list) { return Fill(list); }),
//                  .fail = [this] { ShowFailure(); },
//                  .with_toast = true});
//
// Only the load started last counts: what an earlier one asked for is dropped when it comes. One that is started while
// an answer is shown is the next step of the same load: it takes the toast over, and how it ends is how the load ends.
// UI thread.
class CPageLoad : nbase::SupportWeakCallback {
public:
    using Answer = std::function<void(const std::string& answer)>;
    // False when there was nothing to show. Without a result the answer could not be read, and counts as missing.
    using Show = std::function<std::optional<bool>(const std::string& answer)>;

    struct Steps {
        std::function<void(Answer answer)> ask; // sends the request
        Show show;
        // Nothing good came for five seconds, or a refusal: says so. When it is missing, a tip after the toast does.
        std::function<void()> fail;
        std::function<void()> give_up; // may be missing: the viewer closed the loading toast
        const char* success = "00000"; // the code of a good answer
        bool with_toast = false;
        bool announce_newest = false; // the viewer asked for news: says that there is nothing newer
        bool is_unasked = false;      // newer content for a page that has some
    };

    ~CPageLoad() override { Stop(); }

    void Start(Steps steps);
    void AskOn(); // while an answer is shown: it was a part, and the next one is asked for in the same way
    void Stop();  // without a word
    bool IsRunning() const { return load_ || asks_on_; }
    const wchar_t* WhyNot() const { return why_not_; } // what a page says that did not load: a language id

private:
    struct Load : nbase::SupportWeakCallback {
        Load(Steps steps, std::uint64_t started) : steps(std::move(steps)), started(started) {}

        const Steps steps;
        std::uint64_t started; // or the time of the last part
        GrowingPause before_next_unasked_try{std::chrono::milliseconds(200), std::chrono::seconds(30)};
        bool has_toast = false;
    };

    void Ask();
    void OnAnswer(const std::string& answer);
    void OnToastClosed();

    std::unique_ptr<Load> load_; // a new one replaces it, and with it go the callbacks of the one before
    bool asks_on_ = false;
    const wchar_t* why_not_ = L"STRID_CHECK_NETWORK_RETRY";
};

// Shows what a parser makes of the answer.
template <class Read, class Show>
CPageLoad::Show WhatIsReadBy(Read read, Show show)
{
    return [=](const std::string& answer) -> std::optional<bool> {
        auto result = read(answer);
        if (!result)
            return std::nullopt;
        if constexpr (std::is_void_v<decltype(show(std::move(*result)))>)
            return show(std::move(*result)), true;
        else
            return show(std::move(*result));
    };
}
