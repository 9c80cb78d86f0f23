#include <doctest/doctest.h>

#include <boost/json.hpp>

#include "tests/e2e/Viewer.h"

namespace json = boost::json;

namespace {

std::string Repeated(const std::string& text, int times)
{
    std::string all;
    while (times-- > 0)
        all += text;
    return all;
}

} // namespace

TEST_CASE("Endless titles and rows do not freeze the window")
{
    json::array albums;
    for (const std::string& title : {"x" + Repeated("a\n", 100'000), "x" + Repeated("\u0301", 100'000)})
        albums.push_back(json::object{{"id", 1}, {"title", title}});
    while (albums.size() < 20'000)
        albums.push_back(json::object{{"id", 1}, {"title", "x"}});
    const json::object row{{"homeSectionType", "SINGLE_ALBUM"}, {"recommendContentVOList", std::move(albums)}};

    e2e::Viewer viewer;
    viewer.service.Spoil(
        json::serialize(json::object{{"path", "/home/pc/getHome"},
                                     {"times", 1},
                                     {"data", json::object{{"page", 1}, {"recommendItems", json::array{row}}}}}));
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    const auto is_spoilt = [&] { return viewer.reader.Find("title", 0).Text().starts_with("x"); };
    REQUIRE(e2e::WaitUntil(is_spoilt, 20000));
    REQUIRE(viewer.Click("navigator_105"));
    CHECK(viewer.service.WaitForRequest("/home/pc/getHome", 2));
}
