#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace utility {

// Where the operator's service is and the keys that it shares with the client, from service.json. Texts are empty when
// a member is missing.
struct ServiceConfig {
    std::wstring file;              // empty when there was none, or one that is no JSON
    std::string configuration_host; // host or host:port
    std::string api_host;
    std::string web_address;      // https://host
    std::string certificate_file; // absolute; its certificates are trusted beside the system's
    std::string request_key;      // PEM; wraps the key of each request
    std::string domain_list_key;  // PEM; opens the domain list
    std::string user_type_key;    // 16 characters
    std::string download_signing_key;
    std::string download_address_vector; // 32 hexadecimal digits
    std::uint32_t request_key_seed = 5489;
    bool send_plain_request_key = false;
    std::string bullet_comment_host;
    std::string update_key; // PEM; proves update packages. Without it there are no updates

    struct CloudLog {
        std::string address;
        std::string access_key_id;
        std::string access_key_secret;
    } cloud_log;
};

// Read once, at the first call. Any thread.
const ServiceConfig& GetServiceConfig();

// Where GetServiceConfig looks, in its order: $XDG_CONFIG_HOME/vemo/ and config/ beside the program, or only the file
// that $VEMO_SERVICE_FILE names. A stand-in's comes after any other.
std::vector<std::wstring> GetServiceConfigFiles();

// Whether this can be a host or host:port; a whole address can't.
bool IsHost(const std::string& text);

// The member without which no request can be made, when it is missing or does not fit.
std::string FindFault(const ServiceConfig& config);

// From this file and no other.
ServiceConfig ReadServiceConfig(const std::wstring& file);

} // namespace utility
