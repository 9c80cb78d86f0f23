#pragma once

#include "uikit/core/UserDataBase.h"

#include <optional>
#include <string>
#include <vector>

namespace channel {

// One item of the channel bar.
struct ChannelNavigatorStruct : ui::UserDataBase {
    int subId = 0;
    int id = -1;
    std::wstring name;
    std::wstring cnName;
    std::string redirectContentType; // what the channel leads to, such as "FOLLOWING"
    std::string idText;              // `id` in decimal
    bool selected = false;           // marks the item to select when the bar is built
};

namespace navigator_parser {
std::optional<std::vector<ChannelNavigatorStruct>> Parse(const std::string& answer);
}

} // namespace channel
