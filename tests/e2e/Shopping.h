#pragma once

#include <boost/json.hpp>
#include <doctest/doctest.h>

#include "tests/e2e/AccountSteps.h"
#include "tests/e2e/Films.h"

// The steps of a viewer who buys membership.
namespace e2e {

inline constexpr const char* kGoods = "/commodity/pc/market/vip/goods/list";
inline constexpr const char* kOrders = "/order/h5/vip/aggregation/prePay";
inline constexpr const char* kPolls = "/order/h5/vip/user/deliverStatus";
inline constexpr const char* kProfile = "/auth/pc/userInfo";

// Once it is there and nothing is being loaded over it.
inline bool ClickWhenFree(Viewer& viewer, const std::string& control)
{
    return Comes(viewer, control) && Goes(viewer, "tip") && viewer.Click(control);
}

inline void Spoil(Viewer& viewer, const std::string& path, const std::string& effects)
{
    viewer.service.Spoil(R"({"path": ")" + path + "\", " + effects + "}");
}

// So often the service knows the viewer as one who has never been a member.
inline void AnswerAsBefore(Viewer& viewer, std::uint64_t user, int times)
{
    const boost::json::object profile{{"userId", user}, {"nickName", "Mira Solenne"}, {"userVipInfo", nullptr}};
    Spoil(viewer, kProfile, R"("times": )" + std::to_string(times) + R"(, "data": )" + serialize(profile));
}

inline boost::json::value LastBody(Viewer& viewer, const std::string& path)
{
    return boost::json::parse(viewer.service.Control("requests?path=" + path)).as_array().back().at("body");
}

// Over the card of the top bar's button.
inline void AskForPurchase(Viewer& viewer)
{
    REQUIRE(viewer.MainWindow(90000));
    REQUIRE(WaitUntil([&] { return viewer.Click("vip_recharge_btn") && viewer.reader.Find("go_vip", 1000); }, 20000));
    REQUIRE(viewer.Click("go_vip"));
}

inline void Choose(Viewer& viewer, const std::string& row, std::size_t place)
{
    const RECT box = viewer.reader.Find(row, 20000).Children().at(place).Place();
    viewer.screen.Click({(box.left + box.right) / 2, (box.top + box.bottom) / 2});
}

// As the viewer's phone does.
inline void PayByCode(Viewer& viewer, const std::string& more = {})
{
    REQUIRE(viewer.reader.Find("qr_image", 20000));
    REQUIRE(viewer.ScanQrCode(more));
}

// An episode for members, of which the first part is free.
inline Film BeginTrial(Viewer& viewer)
{
    const Film first = ClickFirstPoster(viewer);
    REQUIRE(WaitForPicture(viewer, first));
    for (desktop::Element button : viewer.reader.Find("selector_episode_list").Children())
        if (button.Text() == "11")
            button.Press();
    const Film paid = FilmOf(viewer, first.id, 11);
    REQUIRE(WaitForPicture(viewer, paid));
    return paid;
}

inline bool PlaysOn(Viewer& viewer)
{
    const int before = ClockOf(viewer);
    return WaitUntil([&] { return ClockOf(viewer) > before + 1; }, 30000);
}

} // namespace e2e
