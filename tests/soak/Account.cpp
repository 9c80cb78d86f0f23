/*
 * Holds what the client shows of the viewer against what the service has: name, membership and
 * orders. CompareAccount reads the card at the login button and leaves its name in run.signed_in,
 * which VisitShop and HasPaid then look up at the service, so it has to run before the shop is
 * visited. MemberUntil turns the service's end of a membership into the text that both card and
 * shop must show. CheckOrders needs no window: it works from the recorded requests, the orders and
 * the times in Run.
 */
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
        // A try first moves the mouse off, 200 pixels left and 400 down, and waits for the card to
        // go, so that the move back enters the button anew.
        run.viewer.screen.MoveMouse({button.x - 200, button.y + 400});
        WaitUntil([&] { return !run.Seen("tip_logout"); }, 3000);
        run.viewer.screen.MoveMouse(button);
        return static_cast<bool>(run.Seen("tip_logout", 3000));
    };
    Expect(WaitUntil(comes, 20000), "the viewer's card does not open");
    return {run.Seen("tip_nick_name").Text(), run.Seen("vip_time").Text()};
}

// Since the last calm. Who was given or lost time otherwise meanwhile may wait for more.
bool HasPaid(Run& run)
{
    // An unknown viewer gets a null id here, not an exception, as operator[] adds a missing key.
    const boost::json::value id = run.KnownUser("name", run.signed_in)["id"];
    const boost::json::object known = run.Known();
    const auto has_paid = [&](const auto& order) {
        return order.value().at("user") == id && TimeOf(order.value(), "charged") > run.last_calm;
    };
    return run.time_given == 0 && std::ranges::any_of(known.at("orders").as_object(), has_paid);
}

} // namespace

std::string MemberUntil(Run& run, const std::string& name)
{
    const boost::json::object user = run.KnownUser("name", name);
    const auto end = user.empty() ? 0 : user.at("vip").at("expireTime").to_number<std::uint64_t>();
    // The service counts in milliseconds, the text in seconds: 1700000000999 becomes 1700000000. A
    // membership that has ended reads like none.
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
        if (run.time_given > run.last_calm)
            run.Click("main_login_btn"); // as a viewer would who knows of it, and the client does not
        shown = ReadCard(run);
        known = MemberUntil(run, shown.name);
        if (shown.name.empty())
            return may_be_out;
        // Without a membership the wording is free, as long as it does not begin like a year, 20
        // and so on. With one, the text must match exactly.
        return known.empty() ? !shown.member_until.starts_with("20") : shown.member_until == known;
    };
    Expect(WaitUntil(agrees, 70000), "the card says \"" + shown.name + "\", \"" + shown.member_until + "\" after \"" +
                                         run.signed_in + "\"; the service has \"" + known + "\"");
    run.signed_in = shown.name;
    run.may_be_signed_out = false;
}

void VisitShop(Run& run)
{
    e2e::AskForPurchase(run.viewer);
    Expect(static_cast<bool>(run.Seen("pay_btn", 30000)), "the shop does not open");
    const std::string known = MemberUntil(run, run.signed_in);
    const auto says = [&](const std::string& text) { return run.Seen("vip_time").Text() == text; };
    Expect(known.empty() || WaitUntil([&] { return says(known); }, 10000), "the shop does not know of the membership");
    if (HasPaid(run))
        Expect(WaitUntil([&] { return run.Click("pay_btn", 0) && run.Seen("qr_image", 2000); }, 30000),
               "who has paid, and has the time, can't buy more");
    CloseWindows(run);
}

// Who has paid gets no other code until the time has come, or they may pay again for what they have.
void CheckOrders(Run& run)
{
    constexpr int under_way = 8000; // milliseconds, that an answer may be that told of no payment
    const boost::json::array requests = run.Requests();
    const boost::json::object known = run.Known();
    for (const auto& [number, order] : known.at("orders").as_object()) {
        const std::int64_t made = TimeOf(order, "made");
        if (made < run.last_calm)
            continue;
        // Starts at the last calm and moves up to the viewer's latest profile request before this
        // order was made.
        std::int64_t told = run.last_calm; // when the client last heard of the viewer's time
        for (const boost::json::value& request : requests)
            if (request.at("path") == e2e::kProfile && request.at("user") == order.at("user") &&
                TimeOf(request, "time") < made)
                told = std::max(told, TimeOf(request, "time"));
        for (const auto& [earlier_number, earlier] : known.at("orders").as_object()) {
            const std::int64_t charged = TimeOf(earlier, "charged");
            const bool has_paid = charged > 0 && charged + under_way < made && earlier.at("user") == order.at("user");
            const bool has_other_time = TimeOf(earlier, "made") < run.time_given && run.time_given < made;
            // Say the last calm was at 5000, an order was paid and charged at 20000, and the same
            // viewer's next code was made at 40000. A profile request at 30000 excuses it, as the
            // client had heard of the time by then; without one, told stays 5000 and this throws.
            // Time given between the two orders excuses it, too.
            Expect(!has_paid || TimeOf(earlier, "paid") < told || has_other_time,
                   "who has paid " + std::string(earlier_number) + " was shown the code of " + std::string(number));
        }
    }
}

} // namespace soak
