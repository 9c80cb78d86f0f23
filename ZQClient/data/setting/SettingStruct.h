/*
 * Declares the switches of the content shield, the request that sets one, and the functions
 * between them and the service's JSON.
 */
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace setting {

// A switch of the content shield.
struct ShieldInfo {
    std::string id;
    bool shieldOn = false;
    std::string shieldMsg;
};

struct ShieldSetRequest {
    std::string id;
    bool shieldOn = false;
};

std::string BuildShieldSetBody(const ShieldSetRequest& request);

namespace setting_parser {
// An empty optional means no usable list, which differs from a list without entries.
std::optional<std::vector<ShieldInfo>> parse_shield_msg(const std::string& answer);
bool IsSetSuccess(const std::string& answer);
} // namespace setting_parser

} // namespace setting
