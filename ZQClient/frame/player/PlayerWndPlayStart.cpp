#include "ZQClient/frame/player/PlayerWndPlayStart.h"

#include <algorithm>
#include <glog/logging.h>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/ViewerVip.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "ZQClient/frame/player/sidebar/PlayerSidebarWindow.h"
#include "ZQClient/ui/cards/CardActions.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace {

constexpr const char* kLowestDefinition = "QUIBO_LD";
constexpr int kNearEndMs = 10000; // who stopped there wants to see it from the start
constexpr int kBusinessWithMarks = 9;

} // namespace

// ---- What is asked for

bool CPlayerWndPlayStart::Play(const std::string& drama_id, int category, const std::string& uuid,
                               const PlaySourceInfo& source, int)
{
    PlayWish({.drama_id = drama_id, .category = category, .uuid = uuid, .source = source});
    return true;
}

bool CPlayerWndPlayStart::PlayEpisodeOfDrama(const std::string& drama_id, int category, int episode_index,
                                             const std::string& uuid, const PlaySourceInfo& source, int start_ms,
                                             float rate, const std::string& definition)
{
    PlayWish({drama_id, category, {}, episode_index, uuid, source, start_ms, rate, definition});
    return true;
}

bool CPlayerWndPlayStart::PlayFromHistory(const std::string& drama_id, int category, const std::string& episode_id,
                                          const std::string& uuid, const PlaySourceInfo& source, int start_ms,
                                          float rate, const std::string& definition)
{
    PlayWish({drama_id, category, episode_id, -1, uuid, source, start_ms, rate, definition});
    return true;
}

bool CPlayerWndPlayStart::PlayEpisode(const std::string& drama_id, int category, const std::string& episode_id,
                                      const std::string& uuid, const PlaySourceInfo& source, int start_ms, float rate,
                                      const std::string& definition)
{
    PlayWish({drama_id, category, episode_id, -1, uuid, source, start_ms, rate, definition});
    return true;
}

void CPlayerWndPlayStart::PlayWish(const Wish& wish)
{
    Wish next = wish;
    if (next.rate <= 0.1f)
        next.rate = preferred_speed_;
    if (next.definition.empty())
        next.definition = preferred_definition_;
    if (next.uuid.empty())
        next.uuid = utility::uuid::GenerateGUID();

    const bool same_album = !drama_detail_.episodeVo.empty() && front_.record.dramaId == next.drama_id;
    Prepare(next);
    if (!same_album)
        ForgetAlbum(utility::string::s2ws(next.source.title));
    SendVideoPlayProcess(STAGE_REQUESTED);
    if (same_album)
        StartEpisode();
    else
        RequestDetail();
}

// Ends what plays and shows the window as it is while an episode loads.
void CPlayerWndPlayStart::Prepare(const Wish& wish)
{
    if (IsStreaming())
        SaveHistory(true);
    SendVideoPlay(false);
    StopEngine();

    wish_ = wish;
    ResetPlayRecord();
    PlayRecord& record = front_.record;
    record.dramaId = wish.drama_id;
    record.category = wish.category;
    record.uuid = wish.uuid;
    record.source = wish.source;
    record.rate = record.requestedRate = wish.rate;
    record.requestedDefinition = wish.definition;
    record.isContinuousPlay = wish.is_continuous;
    record.isTracked = record.isOnline = wish.is_online;
    record.isFullScreen = IsFullScreen();
    play_info_ = {};
    front_.video_size = {};
    page_view_start_ms_ = utility::time::GetTickCountInMS();

    if (CPlayerSimplifiedCoverWindow* cover = Cover()) {
        cover->ClearDanmu();
        cover->BeginPlay(wish.is_online);
    }
    HideTryWatchEndWindows();
    ClearFavorableVipGoods();
    SetPosition(0);
    SetPlayState(PLAY_STATE_INIT, 0);
    if (!wish.is_continuous)
        ShowPlayerWindow(true);
    ShowInvalidPanel(false);
}

void CPlayerWndPlayStart::ForgetAlbum(const std::wstring& title)
{
    drama_detail_ = {};
    front_.definitions.clear();
    ResetSidebar();
    SetMediaTitle(title);
}

void CPlayerWndPlayStart::StopEngine()
{
    request_.Cancel();
    is_starting_ = false;
    if (std::exchange(is_engine_busy_, false))
        InternalStop();
}

bool CPlayerWndPlayStart::Stop(int flag)
{
    request_.Cancel();
    is_engine_busy_ = is_starting_ = false;
    return CPlayerWndPlayCtrl::Stop(flag);
}

// ---- The album

void CPlayerWndPlayStart::RequestDetail()
{
    SetPlayState(PLAY_STATE_REQUESTING);
    request_.Cancel();
    CDataCenter::GetInstance().RequestDramaDetail(
        GetViewerToken(), wish_.category, wish_.drama_id,
        request_.ToWeakCallback([this](const std::string& answer) { OnDetail(answer); }));
}

void CPlayerWndPlayStart::OnDetail(const std::string& answer)
{
    channel::DramaDetailStruct detail = channel::drama_parser::ParseDetail(answer);
    const bool is_coming = detail.category == 1 && detail.updateInfo.updateStatus == 1;
    if (detail.episodeVo.empty() && !is_coming)
        return OnPlayFault(FAULT_DETAIL, "no details of the album");
    drama_detail_ = std::move(detail);
    ShowAlbum();
    if (!drama_detail_.episodeVo.empty())
        return StartEpisode();
    SetPlayState(PLAY_STATE_STOPPED); // nothing to see yet but what the side bar tells
}

void CPlayerWndPlayStart::ShowAlbum()
{
    SetMediaTitle(utility::string::s2ws(drama_detail_.name));
    LoadSidebar(drama_detail_, wish_.episode_id);
    if (CPlayerSidebarWindow* sidebar = Sidebar())
        sidebar->ShowAlbum(IsViewerVip());
}

// ---- The episode

const channel::EpisodeStruct* CPlayerWndPlayStart::FindEpisode(const std::string& id) const
{
    const auto found = std::ranges::find(drama_detail_.episodeVo, id, &channel::EpisodeStruct::id);
    return found == drama_detail_.episodeVo.end() ? nullptr : &*found;
}

// What was asked for, or what the viewer chose last, if he may have it.
std::string CPlayerWndPlayStart::ChooseDefinition(const channel::EpisodeStruct& episode) const
{
    const bool is_vip = IsViewerVip();
    const channel::DefinitionStruct* first = nullptr;
    for (const channel::DefinitionStruct& definition : episode.definitionList) {
        if (definition.is1080 && !is_vip)
            continue;
        if (definition.code == front_.record.requestedDefinition)
            return definition.code;
        if (!first)
            first = &definition;
    }
    return first ? first->code : kLowestDefinition;
}

void CPlayerWndPlayStart::StartEpisode()
{
    const std::vector<channel::EpisodeStruct>& episodes = drama_detail_.episodeVo;
    const channel::EpisodeStruct* episode = FindEpisode(wish_.episode_id);
    if (!episode) {
        const auto by_number = std::ranges::find(episodes, wish_.episode_index, &channel::EpisodeStruct::seriesNo);
        episode = by_number == episodes.end() ? &episodes.front() : &*by_number;
    }
    PlayRecord& record = front_.record;
    record.episodeId = record.requestedEpisodeId = episode->id;
    record.episodeIndex = static_cast<int>(episode - episodes.data());
    record.subtitles = episode->subtitlingList;
    front_.definitions = episode->definitionList;
    start_ms_ = wish_.start_ms >= 0 ? wish_.start_ms : GetLocalHistoryProgress(episode->id) * 1000;

    std::wstring title = utility::string::s2ws(drama_detail_.name);
    if (episodes.size() > 1 && !episode->name.empty())
        title += L" · " + utility::string::s2ws(episode->name);
    SetMediaTitle(title);
    if (CPlayerSidebarWindow* sidebar = Sidebar())
        sidebar->SetPlayingEpisode(episode->id);
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->SetNextEnabled(episode != &episodes.back());
    RequestAddress();
}

void CPlayerWndPlayStart::RequestAddress()
{
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    if (!episode || !front_.record.isOnline)
        return GiveToEngine(); // a file or an address that came from elsewhere
    if (play_state_ == PLAY_STATE_INIT)
        SetPlayState(PLAY_STATE_REQUESTING);
    front_.record.requestTime = NowInMs();
    front_.record.definition = ChooseDefinition(*episode);
    request_.Cancel();
    AskForAddress(front_.record.definition,
                  request_.ToWeakCallback([this](const std::string& answer) { OnAddress(answer); }));
}

void CPlayerWndPlayStart::AskForAddress(const std::string& definition,
                                        std::function<void(const std::string& answer)> callback)
{
    CDataCenter::GetInstance().RequestPlayInfo(GetViewerToken(), front_.record.category, front_.record.dramaId,
                                               front_.record.episodeId, definition, std::move(callback));
}

void CPlayerWndPlayStart::OnAddress(const std::string& answer)
{
    play_info_ = channel::drama_parser::ParsePlay(answer);
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    if (play_info_.mediaUrl.empty()) {
        // In the middle of a film, a refusal is the service's own fault.
        const bool is_refused = !answer.empty() && front_.record.firstFrameTime == 0;
        const bool is_kept_back = NeedsOnlyLogin() ? !play_info_.episodeId.empty()
                                                   : is_refused && episode && episode->paidMode > 0 && !IsViewerVip();
        return is_kept_back ? OnKeptBack() : OnPlayFault(FAULT_ADDRESS, "no address of the episode");
    }
    PlayRecord& record = front_.record;
    record.responseTime = NowInMs();
    record.url = play_info_.mediaUrl;
    if (!play_info_.currentDefinition.empty())
        record.definition = play_info_.currentDefinition;
    record.durationMs = static_cast<int>(play_info_.totalDuration * 1000);
    const bool is_trial = play_info_.freeDuration > 0 && play_info_.freeDuration < play_info_.totalDuration;
    record.trialPosition = is_trial ? static_cast<std::uint32_t>(play_info_.freeDuration * 1000) : 0;
    if (record.firstFrameTime == 0 && record.durationMs > 0 && start_ms_ > record.durationMs - kNearEndMs)
        start_ms_ = 0;
    SendVideoPlayProcess(STAGE_ADDRESS);
    GiveToEngine();
}

void CPlayerWndPlayStart::GiveToEngine()
{
    // What the engine still says of another stream goes to a window that is no more.
    if (std::exchange(is_engine_busy_, true))
        InternalStop();
    is_starting_ = true;
    if (!has_unreported_play_)
        front_.record.startMs = static_cast<std::uint32_t>(start_ms_);
    front_.position_ms = start_ms_;
    OnStreamStarting();
    DoInternalPlay(
        {.url = front_.record.url, .start_ms = start_ms_, .rate = front_.record.rate, .volume = preferred_volume_});
    SetPlayState(PLAY_STATE_STARTING);
    CEventBus::Instance().NotifyNumber(EVENT_ID_PLAY_STARTED, 0);
    if (CLoginInterface* login = GetLoginInterface())
        login->RefreshUserInfo(false, 10000);
}

void CPlayerWndPlayStart::PlayAgainAt(int position_ms, int state)
{
    start_ms_ = position_ms;
    is_starting_ = false;
    SetPlayState(state);
    RequestAddress();
}

void CPlayerWndPlayStart::RetryStart()
{
    if (drama_detail_.episodeVo.empty() && !wish_.drama_id.empty())
        return RequestDetail();
    RequestAddress();
}

void CPlayerWndPlayStart::ShowInvalidPanel(bool show)
{
    if (media_invalid_retry_box_->IsVisible() == show)
        return;
    media_invalid_retry_box_->SetVisible(show);
    if (!show) {
        player_client_->Show(false);
        return StowCover(false);
    }
    ExitFullScreen();
    LeaveSmallWindow(false);
    player_client_->Hide(false);
    StowCover(true);
    if (IsSidebarHidden())
        ShowSidebar(true); // the buttons of the window are there
}

void CPlayerWndPlayStart::StopWithNotice(const std::wstring& text_id)
{
    Stop(0);
    LeaveSmallWindow(false);
    if (CPlayerSimplifiedCoverWindow* cover = Cover())
        cover->ShowNotice(text_id);
}

CPlayerSkipTip::Marks CPlayerWndPlayStart::GetSkipMarks() const
{
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    if (!episode || play_info_.businessType != kBusinessWithMarks)
        return {};
    const auto in_film = [this](std::uint32_t second) {
        return static_cast<int>(std::min<std::int64_t>(second * std::int64_t{1000}, front_.record.durationMs));
    };
    return {.intro_start_ms = in_film(play_info_.introMark.markStarTimeIndex),
            .intro_end_ms = in_film(play_info_.introMark.markEndTimeIndex),
            .credits_start_ms = in_film(play_info_.creditsMark.markStarTimeIndex),
            .next_episode = episode == &drama_detail_.episodeVo.back() ? 0 : episode[1].seriesNo};
}

bool CPlayerWndPlayStart::NeedsOnlyLogin() const
{
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    return episode && episode->paidMode == 0 && !IsViewerSignedIn();
}

// ---- Files and addresses

void CPlayerWndPlayStart::DoBeforePlayLocalEpisode(const std::wstring& path, const std::wstring& title)
{
    const std::wstring name = title.empty() ? path.substr(path.find_last_of(L'/') + 1) : title;
    PrepareFile(name, {});
    if (!utility::fs::FileSystem::path_file_exists(path)) {
        LOG(ERROR) << "CPlayerWndPlayStart::DoBeforePlayLocalEpisode no such file: " << utility::string::ws2s(path);
        return StopWithNotice(L"STRID_FILE_MISSING");
    }
    std::vector<channel::DownloadTask> downloads;
    CLocalData::GetInstance().LoadDownloadTasksOfFile(utility::string::ws2s(path), downloads);
    StartFile(FileAddress(path), downloads.empty() ? 0 : TrackAsEpisode(downloads.front()));
}

int CPlayerWndPlayStart::TrackAsEpisode(const channel::DownloadTask& download)
{
    PlayRecord& record = front_.record;
    record.isTracked = true;
    record.dramaId = drama_detail_.id = download.seasonId;
    record.episodeId = download.episodeId;
    record.category = drama_detail_.category = channel::GetCategory(download);
    record.definition = download.quality;
    drama_detail_.name = download.title;
    drama_detail_.coverHorizontalUrl = download.cover;
    channel::EpisodeStruct& episode = drama_detail_.episodeVo.emplace_back();
    episode.id = download.episodeId;
    episode.seriesNo = download.sort;

    const auto* row = CLocalData::GetInstance().GetWatchHistory().FindEpisode(download.episodeId);
    const bool goes_on = row && StartOf(*row) / 1000 + kNearEndMs / 1000 < row->totalDuration;
    return goes_on ? StartOf(*row) : 0;
}

bool CPlayerWndPlayStart::PlayUrl(const std::wstring& title, const std::string& url, const PlaySourceInfo& source)
{
    PrepareFile(title, source);
    StartFile(url, 0);
    return true;
}

void CPlayerWndPlayStart::StartFile(const std::string& url, int start_ms)
{
    front_.record.url = url;
    start_ms_ = start_ms;
    SendVideoPlayProcess(STAGE_REQUESTED);
    GiveToEngine();
}

void CPlayerWndPlayStart::PrepareFile(const std::wstring& title, const PlaySourceInfo& source)
{
    if (IsFullScreen())
        ShowSidebar(false);
    Prepare(
        {.category = -2, .uuid = utility::uuid::GenerateGUID(), .source = source, .rate = 1.0f, .is_online = false});
    ForgetAlbum(title);
}
