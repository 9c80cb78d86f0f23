#pragma once

#include <boost/json.hpp>
#include <doctest/doctest.h>

#include "tests/e2e/Viewer.h"

// The steps of a viewer who buys membership.
namespace e2e {

inline constexpr const char* kGoods = "/commodity/pc/market/vip/goods/list";
inline constexpr const char* kOrders = "/order/h5/vip/aggregation/prePay";
inline constexpr const char* kPolls = "/order/h5/vip/user/deliverStatus";

inline bool Says(Viewer& viewer, const std::string& control, const std::string& beginning, int milliseconds = 20000)
{
    return WaitUntil([&] { return viewer.reader.Find(control, 0).Text().starts_with(beginning); }, milliseconds);
}

inline bool IsGone(Viewer& viewer, const std::string& control)
{
    return WaitUntil([&] { return !viewer.reader.Find(control, 0); }, 20000);
}

// Once it is there and nothing is being loaded over it.
inline bool Use(Viewer& viewer, const std::string& control)
{
    return viewer.reader.Find(control, 20000) && IsGone(viewer, "tip") && viewer.Click(control);
}

inline void Spoil(Viewer& viewer, const std::string& path, const std::string& effects)
{
    viewer.service.Spoil(R"({"path": ")" + path + "\", " + effects + "}");
}

inline boost::json::value LastBody(Viewer& viewer, const std::string& path)
{
    return boost::json::parse(viewer.service.Control("requests?path=" + path)).as_array().back().at("body");
}

// Over the card of the top bar's button.
inline void AskForPurchase(Viewer& viewer)
{
    REQUIRE(viewer.MainWindow());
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

} // namespace e2e
