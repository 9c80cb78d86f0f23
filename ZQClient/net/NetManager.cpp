#include "ZQClient/net/NetManager.h"

#include <glog/logging.h>

#include "ZQClient/data/env/EnvManager.h"
#include "utility/Log.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace {

constexpr std::uint64_t kQuietTime = 10'000; // milliseconds between two lines of the same error

std::string FormatSuffix(const std::string& format)
{
    const std::string name = format.substr(format.starts_with('.') ? 1 : 0);
    return "/format/" + (name.empty() ? "jpeg" : name) + "/ignore-error/1/quality/90!";
}

} // namespace

CNetManager& CNetManager::GetInstance()
{
    static CNetManager& manager = *new CNetManager;
    return manager;
}

std::string CNetManager::Get(const std::string& url, const utility::net::Headers& headers)
{
    utility::net::Headers ignored;
    return GetWithHeaders(url, headers, ignored);
}

std::string CNetManager::GetWithHeaders(const std::string& url, const utility::net::Headers& headers,
                                        utility::net::Headers& answer_headers)
{
    std::string log, errors;
    utility::net::HttpResponse answer = http_.Get(EscapeUrlSpaces(url), headers, log, errors);
    ExportErrorLog(log, errors);
    answer_headers = std::move(answer.headers);
    return std::move(answer.body);
}

std::string CNetManager::Post(const std::string& url, const utility::net::Headers& headers, const std::string& body)
{
    std::string log, errors;
    std::string answer = http_.Post(EscapeUrlSpaces(url), headers, body, log, errors);
    ExportErrorLog(log, errors);
    return answer;
}

bool CNetManager::Download(const std::string& url, const std::wstring& path, std::int64_t& downloaded,
                           const std::string& referrer, const utility::net::DownloadCallback& callback)
{
    return download_.Download(EscapeUrlSpaces(url), path, downloaded, referrer, callback);
}

void CNetManager::ExportErrorLog(const std::string& log, const std::string& errors)
{
    using utility::log::Masked;
    if (CZQClientEnvManager::GetInstance().extra_log)
        LOG(INFO) << "CNetManager::ExportErrorLog curl:" << Masked(log) << " ;http errors: " << Masked(errors);
    else if (!errors.empty() && !IsRepeated(errors))
        LOG(INFO) << "CNetManager::ExportErrorLog http errors: " << Masked(errors);
}

bool CNetManager::IsRepeated(const std::string& errors)
{
    const std::uint64_t now = utility::time::GetTickCountInMS();
    std::lock_guard lock(mutex_);
    if (errors == last_errors_ && now - last_tick_ < kQuietTime)
        return true;
    last_errors_ = errors;
    last_tick_ = now;
    return false;
}

std::string EscapeUrlSpaces(const std::string& url)
{
    std::string escaped = url;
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
