#pragma once

#include <functional>
#include <optional>
#include <string>

#include "ZQClient/frame/notices/NewsRotation.h"
#include "platform/nbase/WeakCallback.h"

// The large picture that the service may lay over the home page: asks for the list, chooses, fetches the picture.
//
// QueryNews and ShowAndSaveNews are checks of the pop-up queue: each ends in exactly one call of `queue` or `finish`.
class CHomeNews : public nbase::SupportWeakCallback {
public:
    struct Host {
        std::function<void(std::function<void()> show)> queue;
        std::function<void()> finish; // no picture this time
    };
    explicit CHomeNews(Host host);

    bool WasQueried() const { return lastNewsQueryTick != 0; }
    void QueryNews();       // the service once in four hours, else the stored list
    void ShowAndSaveNews(); // the item that was chosen last

private:
    struct Choice {
        std::uint64_t id = 0;
        std::wstring picture;
    };

    void OnQueryNewsResponse(const std::string& answer);
    bool TakeAnswer(const std::string& answer);
    void DownloadNewsImageAndShow(const env::news::NewsItem& item);
    void NewsImageAndShowDownloaded(bool ok, const Choice& choice);
    void Show(const Choice& choice);
    void OnClosed(std::uint64_t id);
    void Save();

    Host host_;
    CNewsRotation rotation_;
    std::optional<Choice> current_;
    bool is_showing_ = false;
    std::uint64_t lastNewsQueryTick = 0;
};
