#pragma once

#include <functional>
#include <string>

#include "platform/nbase/WeakCallback.h"

// The picture that a card wants now. However often it is asked for, it is fetched once; one that arrives after the card
// has got other content is not shown.
class CWantedPicture : public nbase::SupportWeakCallback {
public:
    using ShowPicture = std::function<void(const std::wstring& path)>;

    // The path is where the file is kept (PictureCachePath). Shows it at once when it is there.
    void Load(const std::string& url, const std::wstring& path, ShowPicture show);
    void Forget();

private:
    std::wstring path_;
    bool is_loading_ = false;
};
