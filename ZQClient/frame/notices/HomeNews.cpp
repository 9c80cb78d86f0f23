#include "ZQClient/frame/notices/HomeNews.h"

#include <glog/logging.h>

#include <ctime>
#include <utility>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/frame/notices/NewsWindow.h"
#include "ZQClient/net/NetManager.h"
#include "utility/FileSystem.h"
#include "utility/Time.h"

namespace {

using utility::fs::FileSystem;

constexpr std::uint64_t kListLasts = 4 * 3600 * 1000; // milliseconds

env::news::NewsDate Today()
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return {local.tm_year, local.tm_mon, local.tm_mday};
}

} // namespace

CHomeNews::CHomeNews(Host host) : host_(std::move(host)), rotation_(CZQClientEnvManager::GetInstance().load_news()) {}

void CHomeNews::QueryNews()
{
    const std::uint64_t now = utility::time::GetTickCountInMS();
    if (!GetLoginInterface() || (WasQueried() && now - lastNewsQueryTick <= kListLasts))
        return OnQueryNewsResponse({});
    lastNewsQueryTick = now;
    CDataCenter::GetInstance().RequestHomePopup(
        GetViewerToken(), ToWeakCallback([this](const std::string& answer) { OnQueryNewsResponse(answer); }));
}

void CHomeNews::OnQueryNewsResponse(const std::string& answer)
{
    current_.reset();
    const auto item = TakeAnswer(answer) && !is_showing_ ? rotation_.SelectNews(IsViewerSignedIn()) : std::nullopt;
    if (item)
        DownloadNewsImageAndShow(*item);
    else
        host_.finish();
}

// The new list counts from now on, also when nothing of it can be shown at this moment.
bool CHomeNews::TakeAnswer(const std::string& answer)
{
    if (answer.empty()) {
        LOG(INFO) << "CHomeNews::OnQueryNewsResponse query news return empty.";
        return true;
    }
    std::vector<env::news::NewsItem> items;
    if (!env::news::parse_https_news(answer, items)) {
        LOG(ERROR) << "CHomeNews::OnQueryNewsResponse query news return json invalid.";
        return false;
    }
    for (env::news::NewsItem& item : items)
        item.url = utility::net::CHttpClient::urlDecode(item.url);
    rotation_.Replace(std::move(items), Today());
    Save();
    return true;
}

void CHomeNews::DownloadNewsImageAndShow(const env::news::NewsItem& item)
{
    const Choice choice{item.id, PictureCachePath(item.img, {}, FileSystem::get_news_cache_dir())};
    const std::string format = FileSystem::get_url_file_ext(item.img.substr(0, item.img.find('?')));
    GetPictureLoader().Load(item.img + BuildImageThumbnailSuffix(format, 420, 560), choice.picture,
                            ToWeakCallback([this, choice](bool ok) { NewsImageAndShowDownloaded(ok, choice); }));
}

void CHomeNews::NewsImageAndShowDownloaded(bool ok, const Choice& choice)
{
    if (ok)
        current_ = choice;
    else
        LOG(ERROR) << "CHomeNews::NewsImageAndShowDownloaded news image download failed.";
    ShowAndSaveNews();
}

void CHomeNews::ShowAndSaveNews()
{
    if (!current_)
        return host_.finish();
    Save();
    host_.queue(ToWeakCallback([this, choice = *current_] { Show(choice); }));
}

// While it waited, the list may have been replaced, the viewer signed out or the cache cleared.
void CHomeNews::Show(const Choice& choice)
{
    const auto item = rotation_.FindToShow(choice.id, IsViewerSignedIn());
    if (!item || !FileSystem::path_file_exists(choice.picture))
        return;
    is_showing_ = (new CNewsWindow(choice.picture, *item))
                      ->Open(nullptr, ToWeakCallback([this, id = choice.id](int) { OnClosed(id); }),
                             {.name = L"ZQClientUpdateWindow"});
}

void CHomeNews::OnClosed(std::uint64_t id)
{
    if (!std::exchange(is_showing_, false))
        return;
    rotation_.CountShown(id);
    Save();
}

void CHomeNews::Save()
{
    CZQClientEnvManager::GetInstance().save_news(rotation_.currentNews, rotation_.showedIds, rotation_.showedUnloginIds,
                                                 rotation_.newsDate);
}
