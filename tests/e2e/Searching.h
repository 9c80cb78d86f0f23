/*
 * Steps that the search tests share, from waiting for the start to comparing the first result.
 * WaitForStart belongs before the others, since Type relies on the proposals being there to open
 * below the field.
 */
#pragma once

#include <doctest/doctest.h>

#include "tests/e2e/Pages.h"
#include "utility/String.h"

namespace e2e {

inline constexpr char kSearch[] = "/cms/pc/search/searchWithKeyWord";

inline void WaitForStart(Viewer& viewer)
{
    REQUIRE(viewer.MainWindow(60000));
    REQUIRE(viewer.service.WaitForRequest("/cms/pc/search/hot/classify", 3, kLong));
}

inline void Type(Viewer& viewer, const std::wstring& text)
{
    REQUIRE(viewer.Click("main_search_edit"));
    REQUIRE(viewer.reader.Find("hot_box", kLong));
    const desktop::Element box = viewer.reader.Find("main_search_edit");
    // Selects what is in the field, so that the new text replaces it.
    viewer.screen.Key("Control+a");
    viewer.screen.Type(text);
    // The outcome is left to the check below, which prints both texts when they differ.
    WaitUntil([&] { return box.Text() == utility::string::ws2s(text); }, kLong);
    REQUIRE(box.Text() == utility::string::ws2s(text));
}

inline void Search(Viewer& viewer, const std::wstring& text)
{
    Type(viewer, text);
    viewer.screen.Key("Return");
}

inline bool FirstResultIs(Viewer& viewer, const std::string& name)
{
    return WaitUntil([&] { return viewer.reader.Find("title_txt", 0).Text() == name; }, kLong);
}

} // namespace e2e
