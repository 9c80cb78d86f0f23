#pragma once

#include <string>

#include "ZQClient/ui/windows/Uninvited.h"
#include "uikit/core/WindowImplBase.h"

namespace channel {
struct ChannelNavigatorStruct;
}

// That a page has to be loaded again when it is next shown.
struct CRefreshMark {
    bool needsRefresh = false;
    bool showToastOnRefresh = false;
};

// A page of the main window that is a window of its own: the rank list, the categories, what comes soon, what the
// viewer follows. It lives from the building of the navigation bar to the next one.
class CPageWindow : public ui::WindowImplBase {
public:
    std::wstring GetSkinFolder() const override { return L"main"; }

    virtual bool IsEmpty() const = 0;
    // Shows its loading view in place of a failure.
    virtual void Reload(bool show_toast, bool announce_newest) = 0;

    CRefreshMark refresh_mark;
};

// What the channel leads to says which page it has; none for an ordinary channel, whose page is a list of rows.
CPageWindow* MakePageWindow(const channel::ChannelNavigatorStruct& item);

inline constexpr char kFollowingContent[] = "FOLLOWING";
inline constexpr char kCategoryContent[] = "ALL_CATEGORY"; // the client's own word
