#include "utility/ServiceConfig.h"

#include <boost/json.hpp>
#include <glog/logging.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "utility/Encrypt.h"
#include "utility/FileSystem.h"
#include "utility/Folders.h"
#include "utility/String.h"

namespace utility {

namespace {

namespace json = boost::json;

// Changes the value only when the member is there and converts to T. A request_key_seed given as
// the text "7" is ignored, and the default 5489 stays.
template <class T>
void Read(const json::object& object, const char* name, T& value)
{
    if (const json::value* member = object.if_contains(name))
        if (auto read = json::try_value_to<T>(*member))
            value = *read;
}

// The one that a stand-in on this machine wrote, which may have ended long ago.
bool IsOfStandIn(const std::wstring& file)
{
    // Only a loopback address followed by a port counts. A file that can't be parsed has an empty
    // api_host and so passes for the operator's.
    return ReadServiceConfig(file).api_host.starts_with("127.0.0.1:");
}

// The first one that is there. What a stand-in has left does not hide the operator's.
std::wstring ConfigFile()
{
    const std::vector<std::wstring> places = GetServiceConfigFiles();
    std::vector<std::wstring> files;
    std::ranges::copy_if(places, std::back_inserter(files), fs::FileSystem::path_file_exists);
    // With no file at all the last place is returned, so that reading it logs a path and gives an
    // empty config. The list has at least one entry in either of its forms.
    if (files.empty())
        return places.back();
    const auto operators = std::ranges::find_if_not(files, IsOfStandIn);
    return operators == files.end() ? files.front() : *operators;
}

bool IsPublicKey(const std::string& key)
{
    // A trial encryption of a short text shows whether the key can be used: an empty result means
    // no.
    return !encrypt::rsa::RSAPubEncode("key", key).empty();
}

} // namespace

std::vector<std::wstring> GetServiceConfigFiles()
{
    // A file named here shuts out the other places even when it does not exist.
    if (const char* file = std::getenv("VEMO_SERVICE_FILE"); file && *file)
        return {string::s2ws(file)};
    return {ConfigFolder() + L"service.json", fs::FileSystem::GetCurrentProcessDirectory() + L"config/service.json"};
}

ServiceConfig ReadServiceConfig(const std::wstring& file)
{
    ServiceConfig config;
    std::string text;
    boost::system::error_code error;
    if (!fs::FileSystem::load_local_string_file(file, text)) {
        LOG(ERROR) << "GetServiceConfig no service.json: " << string::ws2s(file);
        return config;
    }
    const json::value value = json::parse(text, error);
    if (!value.is_object()) {
        LOG(ERROR) << "GetServiceConfig unreadable: " << string::ws2s(file);
        return config;
    }

    config.file = file;
    const json::object& object = value.get_object();
    // Pairs each member name with the field that receives it; a new text member needs a line here.
    // The first pair spells out its type, from which the compiler deduces that of the list.
    for (const auto& [name, member] : {std::pair{"configuration_host", &config.configuration_host},
                                       {"api_host", &config.api_host},
                                       {"web_address", &config.web_address},
                                       {"certificate_file", &config.certificate_file},
                                       {"request_key", &config.request_key},
                                       {"domain_list_key", &config.domain_list_key},
                                       {"user_type_key", &config.user_type_key},
                                       {"download_signing_key", &config.download_signing_key},
                                       {"download_address_vector", &config.download_address_vector},
                                       {"bullet_comment_host", &config.bullet_comment_host},
                                       {"update_key", &config.update_key}})
        Read(object, name, *member);
    Read(object, "request_key_seed", config.request_key_seed);
    Read(object, "send_plain_request_key", config.send_plain_request_key);
    if (const json::value* cloud_log = object.if_contains("cloud_log"); cloud_log && cloud_log->is_object()) {
        Read(cloud_log->get_object(), "address", config.cloud_log.address);
        Read(cloud_log->get_object(), "access_key_id", config.cloud_log.access_key_id);
        Read(cloud_log->get_object(), "access_key_secret", config.cloud_log.access_key_secret);
    }
    // A relative path counts from the folder of service.json, not from the working directory:
    // "../ca.pem" in /a/config/service.json becomes /a/ca.pem. An absolute path stays. An empty
    // one must be skipped, or it would turn into the folder itself.
    if (!config.certificate_file.empty())
        config.certificate_file =
            (std::filesystem::path(string::ws2s(file)).parent_path() / config.certificate_file).lexically_normal();
    return config;
}

bool IsHost(const std::string& text)
{
    return !text.empty() && text.find("://") == std::string::npos;
}

// Gives the name of the first member that fails, in this fixed order, and an empty text when none
// does.
std::string FindFault(const ServiceConfig& config)
{
    constexpr std::size_t kKeySize = 16;
    if (!IsHost(config.configuration_host))
        return "configuration_host";
    // The certificate is optional, but one that is named must be readable by this process.
    if (!config.certificate_file.empty() && access(config.certificate_file.c_str(), R_OK) != 0)
        return "certificate_file";
    if (!IsPublicKey(config.domain_list_key))
        return "domain_list_key";
    if (!IsPublicKey(config.request_key))
        return "request_key";
    // 15 characters are a fault; 16 or more pass.
    return config.user_type_key.size() < kKeySize ? "user_type_key" : "";
}

const ServiceConfig& GetServiceConfig()
{
    // Later changes to the file or the environment variable are not seen before the program starts
    // again. The language makes the first call safe among threads.
    static const ServiceConfig config = ReadServiceConfig(ConfigFile());
    return config;
}

} // namespace utility
