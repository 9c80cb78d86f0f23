#pragma once

#include <ctime>

#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/vip/VipShop.h"

// How often a viewer is asked to buy. The counts are kept for each user; a day is one of the local calendar.

// Whether an offer that may come twice a day may come now. A new day begins the count anew.
bool CheckDailyQuota(int& count, std::tm& day, std::time_t now);

// What reminds somebody who has just signed in that their membership has ended. It keeps the record up to date.
enum class ExpiryReminder { None, PopUp, Banner };
ExpiryReminder ChooseExpiryReminder(const login::UserVipInfo& vip, bool is_same_user_again,
                                    login::VipRechargeContinueInfo& record, std::time_t service_now);

// What one purchase window answers when the viewer wants to leave it.
class CLeaveCheck {
public:
    enum Answer { Leave, MakeOffer, AskToStay };

    // The record has changed unless the answer is Leave.
    Answer Check(const CVipShop& shop, bool has_paid, login::VipRechargeContinueInfo& record, std::time_t now,
                 std::uint64_t service_now);
    const CVipShop::Item& GetOffer() const { return offer_; } // after MakeOffer

private:
    std::vector<CVipShop::OfferId> offered_;
    bool has_asked_ = false;
    CVipShop::Item offer_;
};
