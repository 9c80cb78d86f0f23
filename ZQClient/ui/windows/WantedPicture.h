#pragma once

#include <functional>
#include <string>

#include "platform/nbase/WeakCallback.h"

// The picture that a card wants now. However often it is asked for, it is fetched once; what did not come is asked for
// again as long as the card lives. One that arrives after the card has got other content is not shown.
class CWantedPicture {
public:
    using ShowPicture = std::function<void(const std::wstring& path)>;

    // The path is where the file is kept (PictureCachePath). Shows it at once when this run has had it.
    void Load(const std::string& url, const std::wstring& path, ShowPicture show);
    void Forget();

private:
    void Ask(const std::string& url, const ShowPicture& show, std::uint64_t first_asked);

    std::wstring path_; // empty while none is on its way
    nbase::WeakCallbackFlag wish_;
};
