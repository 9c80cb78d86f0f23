#pragma once

#include <cstdint>
#include <string>

#include "utility/DownloadClient.h"
#include "utility/HttpClient.h"

// The one HTTP client and the one download client of the process, for any thread. Blanks in addresses are escaped.
class CNetManager {
public:
    static CNetManager& GetInstance();

    // The body of the answer; empty when none came. The failure is for the log: why there is no good answer.
    std::string Get(const std::string& url, const utility::net::Headers& headers, std::string& failure);
    std::string GetWithHeaders(const std::string& url, const utility::net::Headers& headers,
                               utility::net::AnswerHeaders& answer_headers, std::string& failure);
    std::string Post(const std::string& url, const utility::net::Headers& headers, const std::string& body,
                     std::string& failure);
    bool Download(const std::string& url, const std::wstring& path, std::int64_t& downloaded,
                  const std::string& referrer, const utility::net::DownloadCallback& callback);

    utility::net::CHttpClient& GetHttpClient() { return http_; }
    utility::net::CDownloadClient& GetDownloadClient() { return download_; }

private:
    utility::net::CHttpClient http_;
    utility::net::CDownloadClient download_;
};

std::string EscapeUrlSpaces(const std::string& url);

// Appended to a picture's address: the image service then scales it down, or cuts a square of 112 pixels out of its
// middle. The format is an extension, with or without its dot; none means "jpeg".
std::string BuildImageThumbnailSuffix(const std::string& format, int width, int height);
std::string BuildSquareCropImageSuffix(const std::string& format);
