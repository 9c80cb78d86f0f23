#include "tests/soak/Steps.h"

#include <algorithm>

namespace soak {

namespace {

// Scans the last code of a kind, which may have gone from the screen meanwhile. Nobody can scan one that never showed,
// as its answer was lost.
std::string OrderToPay(Run& run)
{
    constexpr std::int64_t most = 50 * 60 * 1000; // the client asks for an hour
    const boost::json::object known = run.Known();
    const boost::json::object& orders = known.at("orders").as_object();
    const std::int64_t now = Now();
    // Of two payments at once that are both late, the second one's time can't be told from the first one's.
    if (std::ranges::any_of(orders, [now](const auto& order) { return TimeOf(order.value(), "paid") > now; }))
        return {};
    std::string last;
    for (const auto& [number, order] : orders)
        if (order.at("state") != "paid" && TimeOf(order, "asked") > 0 && now - TimeOf(order, "made") < most)
            last = number;
    return last;
}

} // namespace

void UsePhone(Run& run, Dice& dice)
{
    const std::string outcome = dice.Pick({"", "", "&late=10", "&late=30", "&fail=1"});
    const bool pays = dice.Below(3) > 0;
    const std::string order = pays ? OrderToPay(run) : "";
    const boost::json::object known = run.Known();
    std::string address = order.empty() ? "" : "/pc-pay-portlet?orderSn=" + order + outcome;
    for (const auto& [key, scan] : known.at("scans").as_object())
        if (!pays)
            address = "/scan?key=" + std::string(key);
    run.Say("phone " + address);
    if (!address.empty())
        run.viewer.OpenOnPhone(run.viewer.service.Address() + address);
}

void ChangeMembership(Run& run, Dice& dice)
{
    const std::string change =
        R"({"email": ")" + run.Email() + R"(", "days": )" + std::to_string(dice.Pick({-3, 0, 2, 30})) + "}";
    run.Say("membership " + change);
    run.time_given = Now();
    run.viewer.service.Control("sign-in", change);
}

void WatchByPhone(Run& run, const std::string& film, int episode, int seconds)
{
    const Place place{run.Email(), episode, seconds, Now()};
    const std::string body = R"({"email": ")" + place.email + R"(", "id": )" + film + R"(, "episode": )" +
                             std::to_string(episode) + R"(, "progress": )" + std::to_string(seconds) + "}";
    run.Say("watch elsewhere " + body);
    run.viewer.service.Control("watch", body);
    run.watched[film] = place;
}

void WatchElsewhere(Run& run, Dice& dice)
{
    const std::string film = std::to_string(dice.Pick({1001, 1003, 1004, 1005, 1007}));
    const int episode = 1 + dice.Below(3);
    WatchByPhone(run, film, episode, 20 + dice.Below(150));
    if (run.Listed(kPlayer)) // it may play the same, and go on
        run.watched.erase(film);
}

} // namespace soak
