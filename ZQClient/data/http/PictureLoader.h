#pragma once

#include <functional>
#include <string>

// Brings pictures from the network into the cache folders, each only once however many ask for it. What lies at a
// picture's path is always whole. UI thread.
//
//     const std::wstring path = PictureCachePath(album.imageUrl);
//     GetPictureLoader().Load(album.imageUrl + GetPosterUrlSuffix(), path, ToWeakCallback([this, path](bool ok) {
//         if (ok && path == wanted_poster_)
//             ShowPoster(path);
//     }));
class PictureLoader {
public:
    using Callback = std::function<void(bool ok)>;

    virtual ~PictureLoader() = default;

    // Calls back once: before it returns when the file is there, else later. The picture is tried up to six times,
    // then its address rests for a while and is refused at once. A picture that nobody waits for any more (all
    // callbacks were weak, and their owners are gone) is not fetched.
    virtual void Load(const std::string& url, const std::wstring& path, Callback callback) = 0;
};

PictureLoader& GetPictureLoader();

// The cache file of a picture: the digest of its address without the thumbnail suffix, what tells sizes apart, and the
// address's extension. Empty for an address that has none.
std::wstring PictureCachePath(const std::string& url, const std::string& size_mark = {});
