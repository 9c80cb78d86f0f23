#include "ZQClient/ui/windows/WantedPicture.h"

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
    Ask(url, show, 0);
}

void CWantedPicture::Ask(const std::string& url, const ShowPicture& show, int times_missed)
{
    const auto on_answer = [=, this](bool ok) {
        if (!ok && !GetPictureLoader().IsResting(path_)) {
            const auto ask_again = [=, this] { Ask(url, show, times_missed + 1); };
            return GetPictureLoader().TryLater(wish_.ToWeakCallback(ask_again), times_missed);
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
