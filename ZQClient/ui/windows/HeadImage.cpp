/*
 * Makes a control round, gives it the stand-by picture and replaces that once the viewer's picture
 * has been loaded.
 */
#include "ZQClient/ui/windows/HeadImage.h"

#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/net/NetManager.h"
#include "uikit/controls/Control.h"
#include "utility/FileSystem.h"

using utility::fs::FileSystem;

namespace {

constexpr int kHeadSize = 200;

} // namespace

void CHeadImage::Show(ui::Control& control, const std::string& url, const std::wstring& stand_by)
{
    const std::wstring size = std::to_wstring(control.GetFixedWidth());
    control.SetAttribute(L"borderround", size + L"," + size);
    // Set before Load, which returns without calling back for an empty address.
    control.SetBkImage(stand_by);
    Load(url, control.ToWeakCallback([&control](const std::wstring& path) { control.SetBkImage(path); }));
}

void CHeadImage::Load(const std::string& url, CWantedPicture::ShowPicture show)
{
    // Comes before the test for an empty address, so that such a call also lets go of an earlier
    // request.
    picture_.Forget();
    if (url.empty())
        return;
    picture_.Load(url + BuildImageThumbnailSuffix(FileSystem::get_url_file_ext(url), kHeadSize, kHeadSize),
                  PictureCachePath(url, {}, FileSystem::get_user_cache_dir()), std::move(show));
}
