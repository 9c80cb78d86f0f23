/*
 * Chooses the window class for a channel from its content type and creates it. MakePageWindow
 * looks through a fixed table whose entries pair a piece of text with a function that builds one
 * kind of page.
 */
#include "ZQClient/frame/browse/PageWindow.h"

#include <algorithm>
#include <vector>

#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/frame/browse/CategoryPageWindow.h"
#include "ZQClient/frame/browse/ComingSoonPageWindow.h"
#include "ZQClient/frame/browse/FollowingPageWindow.h"
#include "ZQClient/frame/browse/RankListPageWindow.h"

namespace {

struct PageMaker {
    const char* content_type; // or a part of it
    CPageWindow* (*make)(const channel::ChannelNavigatorStruct& item);
};

template <class Page>
CPageWindow* Make(const channel::ChannelNavigatorStruct& item)
{
    return new Page(item);
}

// The first that fits counts.
const std::vector<PageMaker>& PageMakers()
{
    // The order decides when a type contains more than one of these texts: one with both "RANK"
    // and "MOVIE_RESERVE" gets the rank page.
    static const std::vector<PageMaker> makers{
        {"RANK", Make<CRankListPageWindow>},
        {kFollowingContent, Make<CFollowingPageWindow>},
        {kCategoryContent, Make<CCategoryPageWindow>},
        {"MOVIE_RESERVE", Make<CComingSoonPageWindow>},
    };
    return makers;
}

const PageMaker* FindMaker(const std::string& content_type)
{
    const auto& makers = PageMakers();
    // The entry's text may stand anywhere in the type, and upper and lower case differ.
    const auto maker = std::ranges::find_if(
        makers, [&](const PageMaker& maker) { return content_type.find(maker.content_type) != std::string::npos; });
    return maker == makers.end() ? nullptr : &*maker;
}

} // namespace

CPageWindow* MakePageWindow(const channel::ChannelNavigatorStruct& item)
{
    const PageMaker* maker = FindMaker(item.redirectContentType);
    // Null when no entry fits, so the caller has to check before using the page.
    return maker ? maker->make(item) : nullptr;
}
