/*
 * Sends the process's HTTP requests and downloads through one shared pair of clients, and builds
 * the address endings that ask the image service for smaller pictures. Get, GetWithHeaders and
 * Post escape the address, let the client fill in a log text and a failure text, and pass both to
 * ExportErrorLog before they return the body.
 */
#include "ZQClient/net/NetManager.h"

#include <glog/logging.h>

#include "ZQClient/data/env/EnvManager.h"
#include "utility/Log.h"
#include "utility/String.h"

namespace {

// With extra logging each request is told as a whole, as a curl command.
void ExportErrorLog(const std::string& log, const std::string& errors)
{
    using utility::log::Masked;
    if (CZQClientEnvManager::GetInstance().extra_log)
        LOG(INFO) << "CNetManager::ExportErrorLog curl:" << Masked(log) << " ;http errors: " << Masked(errors);
}

// ".png" and "png" both give "/format/png/ignore-error/1/quality/90!"; an empty text or a lone dot
// gives "jpeg".
std::string FormatSuffix(const std::string& format)
{
    const std::string name = format.substr(format.starts_with('.') ? 1 : 0);
    return "/format/" + (name.empty() ? "jpeg" : name) + "/ignore-error/1/quality/90!";
}

} // namespace

CNetManager& CNetManager::GetInstance()
{
    // Never deleted, so threads that still run while the process ends can go on using it.
    static CNetManager& manager = *new CNetManager;
    return manager;
}

std::string CNetManager::Get(const std::string& url, const utility::net::Headers& headers, std::string& failure)
{
    utility::net::AnswerHeaders ignored;
    return GetWithHeaders(url, headers, ignored, failure);
}

std::string CNetManager::GetWithHeaders(const std::string& url, const utility::net::Headers& headers,
                                        utility::net::AnswerHeaders& answer_headers, std::string& failure)
{
    std::string log;
    utility::net::HttpResponse answer = http_.Get(EscapeUrlSpaces(url), headers, log, failure);
    ExportErrorLog(log, failure);
    answer_headers = std::move(answer.headers);
    // A member is not moved by a plain return, so without std::move the body would be copied.
    return std::move(answer.body);
}

std::string CNetManager::Post(const std::string& url, const utility::net::Headers& headers, const std::string& body,
                              std::string& failure)
{
    std::string log;
    std::string answer = http_.Post(EscapeUrlSpaces(url), headers, body, log, failure);
    ExportErrorLog(log, failure);
    return answer;
}

bool CNetManager::Download(const std::string& url, const std::wstring& path, std::int64_t& downloaded,
                           const std::string& referrer, const utility::net::DownloadCallback& callback)
{
    return download_.Download(EscapeUrlSpaces(url), path, downloaded, referrer, callback);
}

std::string EscapeUrlSpaces(const std::string& url)
{
    std::string escaped = url;
    // Only blanks change: "a b%20c" becomes "a%20b%20c", so escaping twice does no harm.
    utility::string::replace_all(escaped, " ", "%20");
    return escaped;
}

std::string BuildImageThumbnailSuffix(const std::string& format, int width, int height)
{
    return "?imageMogr2/thumbnail/" + std::to_string(width) + "x" + std::to_string(height) + FormatSuffix(format);
}

std::string BuildSquareCropImageSuffix(const std::string& format)
{
    return "?imageMogr2/thumbnail/!112x112r/gravity/Center/crop/112x112" + FormatSuffix(format);
}
