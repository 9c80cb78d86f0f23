#pragma once

#include <optional>
#include <string>

#include "ZQClient/frame/browse/ChannelRows.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "ZQClient/frame/browse/RowPool.h"
#include "uikit/core/WindowImplBase.h"

// The machinery of a channel page, a list of titled rows of cards: asks the service for the page and fills the list.
// The main window is built on it and gives each channel a list of its own; alone it is a window with one list.
class CChannelPageWindow : public ui::WindowImplBase {
public:
    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"ChannelPageUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientChannelPageFrame"; }

    // False when there is nothing to show. The toast says that the page is being loaded, and how that ended.
    virtual bool LoadChannelPageData(const std::string& navigation_id, const channel::ChannelPageStruct& page,
                                     bool keep_scroll_position);
    // Nothing good came, or the viewer closed the loading toast before it did. Says so where nothing else stands; true
    // when it does.
    virtual bool ShowPageMissing(const std::string& /*navigation_id*/) { return false; }

protected:
    struct Refresh {
        bool with_toast = false;
        bool keep_scroll_position = false;
        bool announce_newest = false;
        bool is_unasked = false; // see CPageLoad
    };

    void InitWindow() override;
    virtual bool OnChannelScrollChange(ui::EventArgs* event);

    void RequestChannelPageData(const std::string& navigation_id, Refresh refresh);

    CPageLoad page_load_;
    CRowPool row_pool_;

private:
    std::optional<CChannelRows> rows_; // of the window with one list
};
