#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "ZQClient/data/http/DataCenterPrivate.h"
#include "utility/DownloadClient.h"

// What packages and episodes are asked for with. No request goes there.
inline constexpr char kDownloadReferrer[] = "https://client.vemo.invalid/";

// Downloads of everything that is no answer of the service. Each returns at once and works on a thread of its kind.
// For pictures that are shown use GetPictureLoader() (PictureLoader.h).
class CDataCenterDownLoad : public CDataCenterPrivate {
public:
    // Called on the UI thread. The body is empty unless the whole file came.
    using FileDownloadCallback =
        std::function<void(const std::string& body, const std::wstring& path, const std::string& url)>;
    // Called on the UI thread. The key is the address, or the id given with it. The file is whole when it is ok.
    using PictureDownloadCallback =
        std::function<void(bool ok, std::int64_t size, const std::string& key, const std::wstring& path)>;

    // Into memory; the path is only handed back.
    void DownloadFile(const std::string& url, const std::wstring& path, FileDownloadCallback callback);

    // These two report on the downloading thread, and stop when the client quits. With the tag that an earlier report
    // gave, a video that has changed meanwhile begins anew.
    void DownloadLargeFile(const std::string& url, const std::wstring& path, utility::net::DownloadCallback callback,
                           const std::string& referrer = {});
    static constexpr std::int64_t kFromEndOfFile = -1; // as an offset: as the file is when its turn has come
    void DownloadVideoFile(const std::string& url, const std::wstring& path, std::int64_t offset,
                           utility::net::DownloadCallback callback, const std::string& referrer = {},
                           const std::string& tag = {});

    // Nothing is fetched once the owner of a weak callback is gone. One that may keep its thread in vain goes aside.
    void DownloadPosterImage(const std::string& url, const std::wstring& path, PictureDownloadCallback callback,
                             bool aside = false);
    void DownloadFileWithID(const std::string& url, const std::string& id, const std::wstring& path,
                            PictureDownloadCallback callback);
    // Tried three times, beside the other subtitles of the film. What is there already is not fetched.
    void DownloadSubtitle(const std::string& url, const std::string& id, const std::wstring& path,
                          PictureDownloadCallback callback);

private:
    struct WholeFile {
        const char* name; // in the log
        std::string url;
        std::string key;
        std::wstring path;
        int attempts = 1;
        bool is_picture = false;
        bool never_changes = false;
    };
    void DownloadWhole(uthread::ThreadId thread, WholeFile file, PictureDownloadCallback callback);
};
