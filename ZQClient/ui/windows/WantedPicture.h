#pragma once

#include <functional>
#include <string>

#include "ZQClient/data/http/PictureLoader.h"
#include "platform/nbase/WeakCallback.h"

// The picture that a card wants now. However often it is asked for, it is fetched once; what did not come is asked for
// again as long as the card lives. One that arrives after the card has got other content is not shown.
class CWantedPicture {
public:
    using ShowPicture = std::function<void(const std::wstring& path)>;

    // The path is where the file is kept (PictureCachePath). Shows it at once when this run has had it.
    // One in a list says how far it is from the view: DistanceFromView.
    void Load(const std::string& url, const std::wstring& path, ShowPicture show,
              PictureLoader::Distance distance = {});
    void Forget();

private:
    void Ask(const std::string& url, const ShowPicture& show, int times_missed);

    std::wstring path_; // empty while none is on its way
    PictureLoader::Distance distance_;
    nbase::WeakCallbackFlag wish_;
};
