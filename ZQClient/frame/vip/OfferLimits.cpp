/*
 * Decides from stored counts and dates whether a viewer may be asked once more to buy. The
 * functions change the records they are given but save nothing, so keeping them is up to the
 * caller. Days are compared as local calendar dates, not as spans of 24 hours.
 */
#include "ZQClient/frame/vip/OfferLimits.h"

#include "utility/Time.h"

namespace {

constexpr int kTimesADay = 2;
constexpr unsigned kDaysOfReminding = 7;

std::tm ToLocal(std::time_t moment)
{
    std::tm local{};
    localtime_r(&moment, &local);
    return local;
}

bool IsSameDay(const std::tm& one, const std::tm& other)
{
    return one.tm_year == other.tm_year && one.tm_mon == other.tm_mon && one.tm_mday == other.tm_mday;
}

} // namespace

// Doesn't raise the count itself. A count of 2 from yesterday becomes 0 and gives true; a 2 from
// today gives false.
bool CheckDailyQuota(int& count, std::tm& day, std::time_t now)
{
    const std::tm today = ToLocal(now);
    if (!IsSameDay(day, today))
        count = 0;
    if (count == 0)
        day = today;
    return count < kTimesADay;
}

ExpiryReminder ChooseExpiryReminder(const login::UserVipInfo& vip, bool is_same_user_again,
                                    login::VipRechargeContinueInfo& record, std::time_t service_now)
{
    // A running membership wipes the record, so the next expiry starts with the pop-up again.
    if (vip.IsMember())
        record = {};
    if (!vip.HasExpired())
        return ExpiryReminder::None;
    // The expiry is divided by 1000 to match service_now, which is in seconds.
    const unsigned days = utility::time::GetExpriedDays(vip.expireTime / 1000, service_now);
    if (days > kDaysOfReminding)
        return ExpiryReminder::None;
    // The pop-up comes once for each record. The same user back within two days gets the banner,
    // and the pop-up stays unused for later.
    if (record.VEBWS == 0 && !(is_same_user_again && days < 2)) {
        ++record.VEBWS;
        return ExpiryReminder::PopUp;
    }
    record.VECTT = std::time(nullptr);
    return ExpiryReminder::Banner;
}

CLeaveCheck::Answer CLeaveCheck::Check(const CVipShop& shop, bool has_paid, login::VipRechargeContinueInfo& record,
                                       std::time_t now, std::uint64_t service_now)
{
    // A window left open past midnight also forgets its own offers and its question.
    if (!IsSameDay(ToLocal(now), ToLocal(static_cast<std::time_t>(record.RWCCST)))) {
        record = {.RWCCST = static_cast<std::uint64_t>(now)};
        offered_.clear();
        has_asked_ = false;
    }
    // A window that has begun to make offers may make its second one, whatever the count says.
    if (record.RWCSPG < kTimesADay || offered_.size() == 1) {
        offer_ = shop.FindRetainOffer(offered_, service_now);
        if (offer_.offer >= 0) {
            // Only a window's first offer counts. With RWCSPG at 1 it rises to 2, and the second
            // offer still passes because offered_ holds one entry.
            if (offered_.empty())
                ++record.RWCSPG;
            offered_.emplace_back(offer_.goods.marketGoodsId, offer_.GetTerms().preferentialId);
            return MakeOffer;
        }
    }
    if (has_paid || has_asked_ || record.RWCBCSC >= kTimesADay)
        return Leave;
    has_asked_ = true;
    ++record.RWCBCSC;
    return AskToStay;
}
