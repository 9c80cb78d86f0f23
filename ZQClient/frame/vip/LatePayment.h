#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/nbase/WeakCallback.h"

// An order can be paid when its code has long closed, and what was paid for, or given by a code, can reach the account
// later than the service says so, also when its answer was lost. Who has paid is not asked to pay again: until the time
// is there the client goes on asking, by itself and before each further order. UI thread.
class CLatePayment : public nbase::SupportWeakCallback {
public:
    enum Word { Paid, NotPaid, Unknown };     // Unknown: the service did not answer
    enum class Time { Here, MayCome, Comes }; // MayCome: the answer that would have told was lost

    static CLatePayment& GetInstance(); // it outlives the purchase window

    std::function<void()> on_paid; // an order whose code has closed

    void Expect(const std::string& order_sn); // its code shows
    void Watch(int question = 1);             // the code has closed, and nobody knows why
    void OnPaid(const std::string& order_sn);
    // The service has, or may have, given the viewer more time than that.
    void Await(std::uint64_t viewer, std::int64_t time_before, Time time);

    // At once unless the viewer has orders that may have been paid.
    void Ask(std::function<void(Word word)> on_word);

private:
    void SetPayer(std::uint64_t viewer, std::int64_t time_before);
    void AskForOrders(std::function<void(Word word)> on_word);

    std::uint64_t payer_ = 0;
    std::int64_t time_before_ = 0;
    Time time_ = Time::Here;
    std::vector<std::string> orders_; // that may still be paid
    nbase::WeakCallbackFlag watch_;
};
