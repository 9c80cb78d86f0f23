#include "ZQClient/ui/windows/WantedPicture.h"

#include "ZQClient/data/http/PictureLoader.h"

void CWantedPicture::Load(const std::string& url, const std::wstring& path, ShowPicture show)
{
    if (url.empty() || path.empty() || (is_loading_ && path == path_))
        return;
    path_ = path;
    is_loading_ = true;
    GetPictureLoader().Load(url, path, ToWeakCallback([this, path, show = std::move(show)](bool ok) {
                                if (path != path_)
                                    return;
                                is_loading_ = false;
                                if (ok)
                                    show(path);
                            }));
}

void CWantedPicture::Forget()
{
    path_.clear();
    is_loading_ = false;
}
