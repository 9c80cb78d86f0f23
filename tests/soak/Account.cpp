#include "tests/soak/Checks.h"

#include <algorithm>

#include "tests/e2e/Pages.h"
#include "tests/e2e/Shopping.h"
#include "utility/Time.h"

using e2e::MiddleOf;
using e2e::WaitUntil;

namespace soak {

namespace {

struct Account {
    std::string name; // empty when nobody is signed in
    std::string member_until;
};

Account ReadCard(Run& run)
{
    if (!e2e::IsSignedIn(run.viewer))
        return {};
    const POINT button = MiddleOf(run.Seen("main_login_btn"));
    const auto comes = [&] {
        run.viewer.screen.MoveMouse({button.x - 200, button.y + 400});
        WaitUntil([&] { return !run.Seen("tip_logout"); }, 3000);
        run.viewer.screen.MoveMouse(button);
        return static_cast<bool>(run.Seen("tip_logout", 3000));
    };
    Expect(WaitUntil(comes, 20000), "the viewer's card does not open");
    return {run.Seen("tip_nick_name").Text(), run.Seen("vip_time").Text()};
}

// A client that starts does not know whose code it showed before, and that may have been paid since.
bool HasForgottenOrder(Run& run)
{
    const boost::json::object known = run.Known();
    return std::ranges::any_of(known.at("orders").as_object(), [&](const auto& order) {
        return TimeOf(order.value(), "made") < run.client_started && TimeOf(order.value(), "paid") > run.last_calm;
    });
}

} // namespace

std::string MemberUntil(Run& run, const std::string& name)
{
    const boost::json::object user = run.KnownUser("name", name);
    const auto end = user.empty() ? 0 : user.at("vip").at("expireTime").to_number<std::uint64_t>();
    return end > utility::time::GetCurrentTimestampInMS() ? utility::time::GetStringOfTimestampInS(end / 1000) : "";
}

void CompareAccount(Run& run)
{
    const bool has_left = std::ranges::any_of(
        run.Requests(), [](const boost::json::value& request) { return request.at("path") == "/auth/pc/fastLogout"; });
    const bool may_be_out = run.signed_in.empty() || run.may_be_signed_out || has_left;
    Account shown;
    std::string known;
    const auto agrees = [&] {
        if (run.has_time_from_elsewhere || HasForgottenOrder(run))
            run.Click("main_login_btn"); // as a viewer would who knows of it, and the client does not
        shown = ReadCard(run);
        known = MemberUntil(run, shown.name);
        if (shown.name.empty())
            return may_be_out;
        return known.empty() ? !shown.member_until.starts_with("20") : shown.member_until == known;
    };
    Expect(WaitUntil(agrees, 70000), "the card says \"" + shown.name + "\", \"" + shown.member_until + "\" after \"" +
                                         run.signed_in + "\"; the service has \"" + known + "\"");
    run.signed_in = shown.name;
    run.may_be_signed_out = false;
    run.has_time_from_elsewhere = false;
}

void VisitShop(Run& run)
{
    e2e::AskForPurchase(run.viewer);
    Expect(static_cast<bool>(run.Seen("pay_btn", 30000)), "the shop does not open");
    const std::string known = MemberUntil(run, run.signed_in);
    const auto says = [&](const std::string& text) { return run.Seen("vip_time").Text() == text; };
    Expect(known.empty() || WaitUntil([&] { return says(known); }, 10000), "the shop does not know of the membership");
    CloseWindows(run);
}

// After a payment the client asks for the viewer before it makes another order. It forgets its orders when it ends.
void CheckOrders(Run& run)
{
    const boost::json::object known = run.Known();
    std::int64_t asked = run.last_calm;
    for (const boost::json::value& request : run.Requests()) {
        const auto time = request.at("time").to_number<std::int64_t>();
        if (request.at("path") == "/auth/pc/userInfo")
            asked = time;
        if (request.at("path") != e2e::kOrders)
            continue;
        for (const auto& [name, order] : known.at("orders").as_object()) {
            const std::int64_t paid = TimeOf(order, "paid");
            const bool is_unknown = paid < time && paid > asked;
            Expect(!is_unknown || TimeOf(order, "made") < run.client_started,
                   "who has paid " + std::string(name) + " was asked to pay again");
        }
    }
}

} // namespace soak
