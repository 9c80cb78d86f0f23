#pragma once

#include <string>

#include "uikit/core/WindowImplBase.h"

namespace channel {
struct ChannelPageStruct;
}

// The machinery of the main window's channel pages: asks the service for a page and fills a list with its rows.
class CChannelPageWindow : public ui::WindowImplBase {
protected:
    virtual bool LoadChannelPageData(const std::string& page_id, const channel::ChannelPageStruct& page,
                                     bool keep_scroll_position);
    virtual bool OnChannelScrollChange(ui::EventArgs* event);
};
