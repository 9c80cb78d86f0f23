#pragma once

#include <functional>
#include <optional>

#include "ZQClient/data/login/LoginStruct.h"
#include "platform/nbase/WeakCallback.h"

// A payment can arrive when its code has long closed, and the answer that tells of it can be lost. Who has paid is not
// asked to pay again: until the service has added the time, it is asked for the viewer's membership, for some minutes
// by itself and before each further order. UI thread.
class CLatePayment : public nbase::SupportWeakCallback {
public:
    enum Word { Arrived, NotYet, Unknown }; // Unknown: the service did not answer

    static CLatePayment& GetInstance(); // it outlives the purchase window

    void Expect();                  // now that the code of an order shows
    void Watch(int questions = 30); // the code has closed, and nobody knows why
    void Forget() { payer_.reset(); }
    // At once, and NotYet when no payment is expected. When one has arrived the viewer is refreshed.
    void Ask(std::function<void(Word word)> on_word);

private:
    std::optional<login::UserInfo> payer_; // as they were when the code came
    nbase::WeakCallbackFlag watch_;
};
