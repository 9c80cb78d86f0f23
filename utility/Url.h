#pragma once

#include <map>
#include <string>

// Addresses of requests. Nothing is encoded or decoded here.
namespace utility::url {

using Params = std::map<std::string, std::string>;

// Appends "?" when there is none, then a=1&b=2. Always true.
bool UrlAppendParams(std::string& url, const Params& params);

// The text that a request's signature covers: method, header fields, path and parameters. Empty without a path.
std::string ExtractSignSource(const std::string& url, const std::string& method, const Params& headers,
                              const Params& query);

// The target of a jump link "zqspjump://target?a=1"; its parameters are added to the map.
std::string ParseZQSPJump(const std::string& link, Params& params);

// "https://host:port", as it stands in an address.
std::string ServerOf(const std::string& url);

} // namespace utility::url
