#pragma once

#include <cstdint>
#include <mutex>
#include <string>

#include "utility/DownloadClient.h"
#include "utility/HttpClient.h"

// The one HTTP client and the one download client of the process, for any thread. Blanks in addresses are escaped;
// what goes wrong is logged, the same error once in ten seconds.
class CNetManager {
public:
    static CNetManager& GetInstance();

    // The body of the answer; empty when the request failed.
    std::string Get(const std::string& url, const utility::net::Headers& headers);
    std::string GetWithHeaders(const std::string& url, const utility::net::Headers& headers,
                               utility::net::Headers& answer_headers);
    std::string Post(const std::string& url, const utility::net::Headers& headers, const std::string& body);
    bool Download(const std::string& url, const std::wstring& path, std::int64_t& downloaded,
                  const std::string& referrer, const utility::net::DownloadCallback& callback);

    // The request as text, and what went wrong, if anything. For those who send requests themselves, too.
    void ExportErrorLog(const std::string& log, const std::string& errors);

    utility::net::CHttpClient& GetHttpClient() { return http_; }
    utility::net::CDownloadClient& GetDownloadClient() { return download_; }

private:
    bool IsRepeated(const std::string& errors);

    utility::net::CHttpClient http_;
    utility::net::CDownloadClient download_;
    std::mutex mutex_;
    std::string last_errors_;
    std::uint64_t last_tick_ = 0;
};

std::string EscapeUrlSpaces(const std::string& url);

// Appended to a picture's address: the image service then scales it down, or cuts a square of 112 pixels out of its
// middle. The format is an extension, with or without its dot; none means "jpeg".
std::string BuildImageThumbnailSuffix(const std::string& format, int width, int height);
std::string BuildSquareCropImageSuffix(const std::string& format);
