#include "ZQClient/ui/windows/WantedPicture.h"

#include <chrono>

#include "utility/Time.h"

void CWantedPicture::Load(const std::string& url, const std::wstring& path, ShowPicture show,
                          PictureLoader::Distance distance)
{
    if (path == path_)
        return;
    Forget(); // who has no picture now must not get the one before's
    if (url.empty() || path.empty())
        return;
    path_ = path;
    distance_ = distance ? wish_.ToWeakCallback(std::move(distance)) : PictureLoader::Distance();
    Ask(url, show, utility::time::GetTickCountInMS());
}

void CWantedPicture::Ask(const std::string& url, const ShowPicture& show, std::uint64_t first_asked)
{
    const auto on_answer = [=, this](bool ok) {
        if (!ok && !GetPictureLoader().IsResting(path_)) {
            const std::chrono::milliseconds missing(utility::time::GetTickCountInMS() - first_asked);
            return GetPictureLoader().TryLater(wish_.ToWeakCallback([=, this] { Ask(url, show, first_asked); }),
                                               missing);
        }
        const std::wstring path = std::exchange(path_, {});
        if (ok)
            show(path);
    };
    GetPictureLoader().Load(url, path_, wish_.ToWeakCallback(on_answer), distance_);
}

void CWantedPicture::Forget()
{
    path_.clear();
    wish_.Cancel();
}
