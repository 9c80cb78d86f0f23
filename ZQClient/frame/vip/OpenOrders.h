#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "ZQClient/data/pay/Order.h"
#include "platform/nbase/WeakCallback.h"

// The orders that are not decided. An order can be paid when its code has long closed, and the account can know later
// than the service what was paid for. So each one is kept, over sign-ins and restarts, until it is paid and the account
// has time that it had not when it was made, or until the service still says "no" when its hour is over: before, that
// only means "not now", and who slept through the hour may have paid in it. One that it can't tell of lasts a day.
//
// Meanwhile the client asks for those of whoever is signed in, by itself and before each further order, and the bus
// tells what becomes of them. UI thread.
class COpenOrders : public nbase::SupportWeakCallback {
public:
    enum Word { NotPaid, Unknown, Paid }; // Unknown: the service did not answer

    static COpenOrders& GetInstance(); // it outlives the purchase window
    COpenOrders();                     // for tests

    void Add(const std::string& order_sn); // the viewer's; before its code shows
    // At once unless the service has to be asked. Paid: the time of an order is on its way, or nobody knew of it yet.
    void Ask(std::function<void(Word word)> on_word);
    bool IsTimeOnItsWay() const; // the viewer has paid, and the account does not tell of it yet
    const wchar_t* WhyUnknown() const { return why_unknown_; } // the last time: a language id

private:
    // One question for each order. There is never more than one round on its way.
    struct Round {
        std::size_t awaited = 0; // answers
        Word word = NotPaid;
    };

    void DropDecided();
    std::vector<pay::Order> GetViewersOwn() const;
    void EndRound(const Round& round);
    void AskLater();
    Word Learn(const std::string& order_sn, std::chrono::milliseconds age, const std::string& answer);

    std::vector<pay::Order> orders_; // of all viewers, oldest first, as the local database has them
    std::int64_t paid_until_ = 0;    // the end of the membership that came with the last one that was decided
    const wchar_t* why_unknown_ = nullptr;
    std::vector<std::function<void(Word word)>> waiting_; // for the end of the round
    nbase::WeakCallbackFlag round_;
    nbase::WeakCallbackFlag next_question_;
};
