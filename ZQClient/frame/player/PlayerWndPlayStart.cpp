/*
 * Brings a film from a wish to the engine. Every way of asking fills a Wish, and PlayWish ends the
 * old film, asks the history where the viewer stopped, and begins. An online album then runs
 * through its details, the choice of the episode and the request for an address; a file is looked
 * up on disk; both end in GiveToEngine. Answers come later, through request_ and question_, and
 * whatever begins something else cancels these first. The other half goes on with a paused film,
 * after checking whether a newer place is known.
 */
#include "ZQClient/frame/player/PlayerWndPlayStart.h"

#include <algorithm>
#include <cstdlib>
#include <glog/logging.h>

#include "ZQClient/core/Constants.h"
#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "ZQClient/frame/player/sidebar/PlayerSidebarWindow.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Window.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace {

// Asked for when the episode lists no quality that this viewer may have.
constexpr const char* kLowestDefinition = "QUIBO_LD";
constexpr int kBusinessWithMarks = 9;
constexpr int kNoCategory = -2; // of what is on no list

// What the caller leaves open is filled in later: a speed of 0 and an empty definition by
// CompleteWish, a place of -1 by the history.
Wish MakeWish(const std::string& drama_id, int category, const std::string& uuid, const PlaySourceInfo& source,
              int start_ms, float rate, const std::string& definition)
{
    return {.drama_id = drama_id,
            .category = category,
            .position_ms = start_ms,
            .speed = rate,
            .definition = definition,
            .uuid = uuid,
            .source = source};
}

void GoTo(const channel::HistoryAlbumStruct& place, Wish& wish)
{
    wish.episode_id = place.contentEpisodeId;
    wish.episode_index = place.episodeNo;
    wish.position_ms = place.ProgressMs();
    // Lets StartEpisode pass on to the next episode when this place is close to the end.
    wish.goes_on = true;
}

// When it was watched before; 0: not yet.
int SeenLengthMs(const std::string& episode_id)
{
    const auto* row = CLocalData::GetInstance().GetWatchHistory().FindEpisode(episode_id);
    // The row counts in seconds, so 2700 becomes 2700000.
    return row ? row->totalDuration * 1000 : 0;
}

// Below 0 the place is not known yet.
bool IsNearEnd(int position_ms, int length_ms)
{
    // An unknown length is never near its end, so the place is kept as it is.
    return position_ms > 0 && length_ms > 0 && position_ms >= length_ms - WatchHistory::kNearEnd * 1000;
}

} // namespace

// ---- What is asked for

bool CPlayerWndPlayStart::Play(const std::string& drama_id, int category, const std::string& uuid,
                               const PlaySourceInfo& source, int)
{
    Wish wish = MakeWish(drama_id, category, uuid, source, -1, 0, {});
    wish.goes_on = true; // perhaps another device has a place
    PlayWish(wish);
    return true;
}

bool CPlayerWndPlayStart::PlayEpisodeOfDrama(const std::string& drama_id, int category, int episode_index,
                                             const std::string& uuid, const PlaySourceInfo& source, int start_ms,
                                             float rate, const std::string& definition)
{
    Wish wish = MakeWish(drama_id, category, uuid, source, start_ms, rate, definition);
    // No id is given here, so StartEpisode finds the episode by this number.
    wish.episode_index = episode_index;
    PlayWish(wish);
    return true;
}

bool CPlayerWndPlayStart::PlayEpisode(const std::string& drama_id, int category, const std::string& episode_id,
                                      const std::string& uuid, const PlaySourceInfo& source, int start_ms, float rate,
                                      const std::string& definition)
{
    Wish wish = MakeWish(drama_id, category, uuid, source, start_ms, rate, definition);
    wish.episode_id = episode_id;
    PlayWish(wish);
    return true;
}

bool CPlayerWndPlayStart::PlayFromHistory(const std::string& drama_id, int category, const std::string& episode_id,
                                          const std::string& uuid, const PlaySourceInfo& source, int start_ms,
                                          float rate, const std::string& definition)
{
    Wish wish = MakeWish(drama_id, category, uuid, source, start_ms, rate, definition);
    wish.episode_id = episode_id;
    wish.goes_on = true;
    if (const auto* row = CLocalData::GetInstance().GetWatchHistory().FindEpisode(episode_id))
        wish.episode_index = row->episodeNo; // finds it when it was published anew
    PlayWish(wish);
    return true;
}

bool CPlayerWndPlayStart::PlayUrl(const std::wstring& title, const std::string& url, const PlaySourceInfo& source)
{
    PlayWish({.category = kNoCategory, .is_online = false, .url = url, .title = title, .source = source});
    return true;
}

// A downloaded episode has its place in the history like any other.
void CPlayerWndPlayStart::DoBeforePlayLocalEpisode(const std::wstring& path, const std::wstring& title)
{
    Wish wish{.category = kNoCategory, .is_online = false, .file = path};
    // Takes what follows the last slash, so /films/a.mp4 shows as a.mp4. A path without one is
    // shown whole, as npos + 1 is 0.
    wish.title = title.empty() ? path.substr(path.find_last_of(L'/') + 1) : title;
    std::vector<channel::DownloadTask> downloads;
    CLocalData::GetInstance().LoadDownloadTasksOfFile(utility::string::ws2s(path), downloads);
    if (downloads.empty())
        return PlayWish(wish);

    const channel::DownloadTask& download = downloads.front();
    // Builds an album of one episode from the download, which gives the side bar and the history
    // what they need. The wish stays offline, so no address is requested for it although
    // FindEpisode succeeds.
    channel::DramaDetailStruct detail;
    detail.id = wish.drama_id = download.seasonId;
    detail.category = wish.category = channel::GetCategory(download);
    detail.name = download.title;
    detail.coverHorizontalUrl = download.cover;
    channel::EpisodeStruct& episode = detail.episodeVo.emplace_back();
    episode.id = wish.episode_id = download.episodeId;
    episode.seriesNo = download.sort;
    wish.definition = download.quality;
    PlayWish(wish, detail);
}

// Copies what plays now into a function that can bring it back later, when wish_ and place_ belong
// to something else. An online album is left empty in the copy, so its details are fetched again;
// the details of a file are taken along, as nobody else can supply them.
std::function<void()> CPlayerWndPlayStart::GetWayBack()
{
    if (!platform::IsWindowVisible(GetHWND()))
        return nullptr;
    if (HasEnded(play_state_))
        return [] {}; // its end would count as watched again, and take a newer place away
    Wish wish = wish_;
    wish.is_continuous = false; // else the window would not show
    if (wish.pause != PLAY_STATE_PAUSED || question_.IsOpen())
        wish.pause = 0; // what the film waited for is over by then
    const bool is_small = display_mode_ == DISPLAY_MODE_SMALL_WINDOW;
    return ToWeakCallback(
        [this, wish, is_small, place = place_, known = wish.is_online ? channel::DramaDetailStruct() : drama_detail_] {
            Stop(0);
            ForgetAlbum(wish.title);
            if (is_small)
                EnterSmallWindowMode();
            // Both come back before GoOn, which judges by place_ whether the place may be old, and
            // asks about the film in wish_.
            wish_ = wish;
            place_ = place;
            GoOn([this, known] { PlayWish(wish_, known); }, false);
        });
}

// Whether the place is the newest must be settled before Prepare, which replaces the wish and the
// state that the answer rests on. The question comes after it, because Prepare cancels any open
// one.
void CPlayerWndPlayStart::PlayWish(Wish wish, const channel::DramaDetailStruct& known)
{
    // Nobody has watched on elsewhere while it plays here.
    const bool is_newest = HasAlbumOf(wish) && IsBeingWatched() && !place_.MayBeOld(IsPausedByTrial());
    Prepare(std::move(wish), known);
    if (!is_newest)
        AskWhereStopped();
    Begin();
}

bool CPlayerWndPlayStart::HasAlbumOf(const Wish& wish) const
{
    return wish.is_online && wish_.is_online && wish.drama_id == wish_.drama_id && !drama_detail_.episodeVo.empty();
}

// What the viewer has not chosen begins where they stopped, on whatever device: from an older place the film would take
// the newer one away from all of them.
void CPlayerWndPlayStart::AskWhereStopped()
{
    if (wish_.position_ms < 0 || wish_.goes_on)
        question_.Ask(wish_.drama_id, wish_.is_online);
}

// Runs twice for a new album: the first call fetches the details, and OnDetail calls again when
// they are there. The question to the history may be answered before or after that, so the start
// waits for it.
void CPlayerWndPlayStart::Begin()
{
    if (wish_.is_online && drama_detail_.episodeVo.empty())
        return RequestDetail();
    question_.Await([this] {
        const auto* place = CLocalData::GetInstance().GetWatchHistory().Find(wish_.drama_id);
        // Without an answer the wish stays as it was, and StartEpisode can fall back on the local
        // history.
        if (place && wish_.goes_on && question_.IsAnswered())
            GoTo(*place, wish_);
        wish_.is_online ? StartEpisode() : StartFile();
    });
}

// Within an album all stays as it is; another film begins as the viewer chose last.
void CPlayerWndPlayStart::CompleteWish(Wish& wish, bool is_same_album) const
{
    const env::PlayerSettings chosen = CZQClientEnvManager::GetInstance().GetSettings().player;
    // A speed up to 0.1 counts as not chosen.
    if (wish.speed <= 0.1f)
        wish.speed = is_same_album ? wish_.speed : static_cast<float>(chosen.play_speed);
    // kPlaySpeeds runs from the fastest to the slowest, so front and back are the bounds. What
    // lies outside them plays at normal speed.
    if (wish.speed < kPlaySpeeds.back() || wish.speed > kPlaySpeeds.front())
        wish.speed = 1;
    if (wish.definition.empty())
        wish.definition = is_same_album ? wish_.definition : chosen.quality;
    // Each play needs an id of its own, as late subtitles are told apart by it.
    if (wish.uuid.empty())
        wish.uuid = utility::uuid::GenerateGUID();
    if (wish.title.empty())
        wish.title = utility::string::s2ws(wish.source.title);
    if (IsHeldFromAbove())
        wish.pause = PLAY_STATE_PAUSED_FOR_POPUP;
}

// Ends what plays and shows the window as it is while an episode loads.
void CPlayerWndPlayStart::Prepare(Wish wish, const channel::DramaDetailStruct& known)
{
    // Settled while wish_ and drama_detail_ still belong to the old film. True means that the
    // album stays and that its list may be out of date.
    may_have_grown_ = HasAlbumOf(wish);
    CompleteWish(wish, may_have_grown_);
    // History, report and engine are dealt with first, because after the next steps wish_ and the
    // record describe the new film.
    if (IsUnderway(play_state_))
        SaveHistory(true);
    SendVideoPlay(false);
    StopEngine();

    wish_ = wish;
    asked_definition_ = wish.definition;
    front_.definition.clear();
    former_quality_ = CZQClientEnvManager::GetInstance().GetSettings().player.quality;
    ResetPlayRecord();
    PlayRecord& record = front_.record;
    record.dramaId = wish.drama_id;
    record.category = wish.category;
    record.uuid = wish.uuid;
    record.title = wish.title;
    record.source = wish.source;
    record.isContinuousPlay = wish.is_continuous;
    record.isOnline = wish.is_online;
    record.isFullScreen = IsFullScreen();
    play_info_ = {};
    front_.video_size = {};
    front_.length_ms = 0;
    page_view_start_ms_ = utility::time::GetTickCountInMS();
    wish.is_continuous ? place_.Moved() : place_.Begin();

    if (cover_) {
        cover_->ClearDanmu();
        cover_->BeginPlay(wish.is_online);
    }
    HideTryWatchEndWindows();
    ClearFavorableVipGoods();
    ShowPosition();
    SetPlayState(PLAY_STATE_INIT, 0);
    if (!wish.is_continuous)
        ShowPlayerWindow(true);
    ShowInvalidPanel(false);
    // In the same album the details and the side bar are kept, and Begin goes on without a
    // request. For another, known comes after ForgetAlbum, which empties drama_detail_; if known
    // is empty too, an online film fetches its details.
    if (!may_have_grown_) {
        ForgetAlbum(wish.title);
        drama_detail_ = known;
    }
    SendVideoPlayProcess(STAGE_REQUESTED);
}

void CPlayerWndPlayStart::ForgetAlbum(const std::wstring& title)
{
    drama_detail_ = {};
    front_.definitions.clear();
    ResetSidebar();
    SetMediaTitle(title);
}

bool CPlayerWndPlayStart::Start()
{
    // What is not a paused film under way and watched goes straight to the base class. For the
    // rest the base's Start waits inside GoOn, so true means that going on has been taken up, not
    // that the film plays already.
    if (wish_.pause == 0 || !IsUnderway(play_state_) || !IsBeingWatched())
        return CPlayerWndPlayCtrl::Start();
    GoOn([this] { CPlayerWndPlayCtrl::Start(); }, IsPausedByTrial());
    return true;
}

// From its older place the film would take the newer one away from all devices.
void CPlayerWndPlayStart::GoOn(const std::function<void()>& here, bool was_held_back)
{
    if (!place_.MayBeOld(was_held_back))
        return here();
    // Who presses again waits no longer.
    question_.IsOpen() ? question_.Cancel() : question_.Ask(wish_.drama_id, wish_.is_online);
    if (cover_)
        cover_->ShowLoading(true);
    question_.Await([=, this] {
        if (cover_)
            cover_->ShowLoading(IsLoading(play_state_)); // the film may stay as it is, as at the end of a trial
        // Null means that no newer place is known, and the film goes on from its own.
        const auto* place = place_.FindNewer(DescribePlace(), was_held_back);
        if (place && wish_.is_online)
            return GoOnAt(*place);
        if (place && place->contentEpisodeId == wish_.episode_id) { // a file has no other episodes
            wish_.position_ms = place->ProgressMs();                // before it has begun again SeekTo does nothing
            SeekTo(wish_.position_ms);
        }
        here();
    });
}

// Speed, quality and id are left open, so CompleteWish takes the first two from the running album
// and makes a new id. PlayWish is passed over because the history has just been asked, and it
// would ask again.
void CPlayerWndPlayStart::GoOnAt(const channel::HistoryAlbumStruct& place)
{
    Wish wish = MakeWish(wish_.drama_id, wish_.category, {}, wish_.source, -1, 0, {});
    GoTo(place, wish);
    Prepare(std::move(wish));
    Begin();
}

void CPlayerWndPlayStart::StopEngine()
{
    request_.Cancel();
    question_.Cancel();
    // The flag is cleared in the same step, so a stream is stopped once and an engine that was
    // given none is left alone.
    if (std::exchange(has_stream_, false))
        InternalStop();
}

bool CPlayerWndPlayStart::Stop(int flag)
{
    request_.Cancel();
    question_.Cancel();
    // The base class stops the engine itself. Left set, the flag would make the next StopEngine or
    // GiveToEngine stop it a second time.
    has_stream_ = false;
    return CPlayerWndPlayCtrl::Stop(flag);
}

// ---- The album

void CPlayerWndPlayStart::RequestDetail()
{
    SetPlayState(PLAY_STATE_REQUESTING);
    request_.Cancel();
    drama_detail_ = {};
    // A fresh list is not fetched again for the same reason. If it stayed true, an episode that is
    // gone for good would send StartEpisode back here without end.
    may_have_grown_ = false;
    CDataCenter::GetInstance().RequestDramaDetail(
        GetViewerToken(), wish_.category, wish_.drama_id,
        request_.ToWeakCallback([this](const std::string& answer) { OnDetail(answer); }));
}

void CPlayerWndPlayStart::OnDetail(const std::string& answer)
{
    channel::DramaDetailStruct detail = channel::drama_parser::ParseDetail(answer);
    // An answer that holds no episodes is a refusal; an empty one is no answer at all, and is not
    // counted as such.
    is_refused_ = detail.episodeVo.empty() && !answer.empty();
    // A series that is still to come may have no episodes and is not a fault.
    if (detail.episodeVo.empty() && !channel::IsComingSeries(detail))
        return OnPlayFault(FAULT_DETAIL, "no details of the album");
    drama_detail_ = std::move(detail);
    SetMediaTitle(utility::string::s2ws(drama_detail_.name));
    LoadSidebar(drama_detail_, wish_.episode_id);
    if (!drama_detail_.episodeVo.empty())
        return Begin();
    // There is no episode to which a stopped place could belong.
    question_.Cancel();
    SetPlayState(PLAY_STATE_STOPPED); // nothing to see yet but what the side bar tells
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
        if (definition.code == wish_.definition)
            return definition.code;
        if (!first)
            first = &definition;
    }
    return first ? first->code : kLowestDefinition;
}

// Looks for the episode by id, then by number, then takes the first. The list is fetched anew
// before giving up on one that an older list lacks.
void CPlayerWndPlayStart::StartEpisode()
{
    const std::vector<channel::EpisodeStruct>& episodes = drama_detail_.episodeVo;
    const channel::EpisodeStruct* episode = FindEpisode(wish_.episode_id);
    if (!episode) {
        const auto by_number = std::ranges::find(episodes, wish_.episode_index, &channel::EpisodeStruct::seriesNo);
        const bool is_gone = by_number == episodes.end();
        if (is_gone && may_have_grown_)
            return RequestDetail();
        episode = is_gone ? &episodes.front() : &*by_number;
        if (is_gone && !wish_.episode_id.empty())
            wish_.position_ms = 0; // it was in the one that is no more
    }
    // The larger of the album's length and the one seen before, in ms. Either may be 0 when it is
    // not known.
    const int length_ms = std::max(static_cast<int>(episode->totalTime * 1000), SeenLengthMs(episode->id));
    // Who stopped near the end of episode 3 begins 4 at 0. At the last one the list is fetched
    // once more. If it is still the last, the place stays for now, and OnAddress can send it back
    // to the beginning.
    if (wish_.goes_on && IsNearEnd(wish_.position_ms, length_ms)) {
        const bool is_last = episode == &episodes.back();
        if (is_last && may_have_grown_)
            return RequestDetail();
        if (!is_last) {
            ++episode;
            wish_.position_ms = 0;
        }
    }
    // Used up: the episode is settled, and AskWhereStopped must not take the place for an unchosen
    // one later.
    wish_.goes_on = false;
    PlayRecord& record = front_.record;
    record.episodeId = wish_.episode_id = episode->id;
    // The position in the list, counted from 0, and not the number the episode bears.
    record.episodeIndex = static_cast<int>(episode - episodes.data());
    record.subtitles = episode->subtitlingList;
    // Nobody could choose it.
    std::erase_if(record.subtitles, [](const auto& subtitle) { return subtitle.language.empty(); });
    record.durationMs = static_cast<int>(episode->totalTime * 1000); // until the address tells it
    front_.length_ms = SeenLengthMs(episode->id);
    front_.definitions = episode->definitionList;
    if (wish_.position_ms < 0)
        wish_.position_ms = GetLocalHistoryProgress(episode->id) * 1000;
    ShowPosition();

    std::wstring title = utility::string::s2ws(drama_detail_.name);
    if (episodes.size() > 1 && !episode->name.empty())
        title += L" · " + utility::string::s2ws(episode->name);
    SetMediaTitle(title);
    if (sidebar_)
        sidebar_->SetPlayingEpisode(episode->id);
    if (cover_)
        cover_->SetNextEnabled(episode != &episodes.back());
    RequestAddress();
}

// Also the way back in for PlayAgain and RetryStart, so it works from the episode in the record
// and chooses none.
void CPlayerWndPlayStart::RequestAddress()
{
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    if (!episode || !front_.record.isOnline)
        return GiveToEngine(); // a file or an address that came from elsewhere
    // PlayAgain has set a state of its own, which must stay.
    if (play_state_ == PLAY_STATE_INIT)
        SetPlayState(PLAY_STATE_REQUESTING);
    front_.record.requestTime = NowInMs();
    asked_definition_ = wish_.definition;
    const std::string definition = ChooseDefinition(*episode);
    // While a stream still plays, the record goes on naming its quality; OnAddress changes it when
    // the new address is there.
    if (!has_stream_)
        front_.record.definition = definition;
    // Only the answer to the latest request counts. An older one could bring the wrong quality.
    request_.Cancel();
    AskForAddress(definition, request_.ToWeakCallback(
                                  [this, definition](const std::string& answer) { OnAddress(definition, answer); }));
}

void CPlayerWndPlayStart::AskForAddress(const std::string& definition,
                                        std::function<void(const std::string& answer)> callback)
{
    CDataCenter::GetInstance().RequestPlayInfo(GetViewerToken(), front_.record.category, front_.record.dramaId,
                                               front_.record.episodeId, definition, std::move(callback));
}

void CPlayerWndPlayStart::OnAddress(const std::string& definition, const std::string& answer)
{
    play_info_ = channel::drama_parser::ParsePlay(answer);
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    is_refused_ = play_info_.mediaUrl.empty() && !answer.empty();
    is_away_ = data::WorthOf(answer) == data::Worth::Missing;
    if (play_info_.mediaUrl.empty()) {
        // In the middle of a film, a refusal is the service's own fault.
        const bool is_meant = front_.record.firstFrameTime == 0 && !is_away_;
        // For an episode that lacks only a login, an answer that names the episode means it is
        // kept back. Otherwise it must be a paid one, refused to a viewer without membership
        // before any picture has shown. All else is a fault.
        const bool is_kept_back = NeedsOnlyLogin() ? !play_info_.episodeId.empty()
                                                   : is_meant && episode && episode->paidMode > 0 && !IsViewerVip();
        return is_kept_back ? OnKeptBack() : OnPlayFault(FAULT_ADDRESS, "no address of the episode");
    }
    PlayRecord& record = front_.record;
    record.responseTime = NowInMs();
    record.url = play_info_.mediaUrl;
    // The service may give another quality than was asked for, and the record must name the one
    // that comes.
    record.definition = play_info_.currentDefinition.empty() ? definition : play_info_.currentDefinition;
    record.durationMs = static_cast<int>(play_info_.totalDuration * 1000);
    // 300 s free of 2700 give a trial position of 300000 ms. Nothing free, or as much as the whole
    // film, gives 0, which GetTryWatchLimit reads as no limit.
    const bool is_trial = play_info_.freeDuration > 0 && play_info_.freeDuration < play_info_.totalDuration;
    record.trialPosition = is_trial ? static_cast<std::uint32_t>(play_info_.freeDuration * 1000) : 0;
    // Only before the first picture. A new address in the middle of a film would otherwise throw a
    // viewer near the end back to the beginning.
    if (record.firstFrameTime == 0 && IsNearEnd(wish_.position_ms, front_.LengthMs()))
        wish_.position_ms = 0;
    SendVideoPlayProcess(STAGE_ADDRESS);
    GiveToEngine();
}

void CPlayerWndPlayStart::GiveToEngine()
{
    // What the engine still says of another stream goes to a window that is no more.
    if (std::exchange(has_stream_, true))
        InternalStop();
    // A play that is not reported yet keeps the place where it first began, however many streams
    // it takes.
    if (!has_unreported_play_)
        front_.record.startMs = static_cast<std::uint32_t>(wish_.position_ms);
    // The engine starts with exactly these, so FollowWish finds no difference in place or speed
    // and sends neither again.
    front_.position_ms = wish_.position_ms;
    front_.speed = wish_.speed;
    // A new stream begins playing. If the wish is to pause, FollowWish sees that against this 0
    // and pauses once the stream shows.
    front_.pause = 0;
    ShowPosition();
    OnStreamStarting();
    DoInternalPlay(
        {.url = front_.record.url, .start_ms = wish_.position_ms, .rate = wish_.speed, .volume = preferred_volume_});
    SetPlayState(PLAY_STATE_STARTING);
    CEventBus::Instance().NotifyNumber(EVENT_ID_PLAY_STARTED, 0);
    RefreshViewer(false);
}

// Gives the same address to the engine again, at the wished place. That is enough as long as no
// second stream is on its way.
void CPlayerWndPlayStart::BeginThere()
{
    if (!back_.record.definition.empty()) { // another quality is on its way, and would end with the stream
        StopEngine();
        return PlayAgain(PLAY_STATE_REQUESTING);
    }
    SetPlayState(PLAY_STATE_REQUESTING);
    GiveToEngine();
}

void CPlayerWndPlayStart::PlayAgain(int state)
{
    SetPlayState(state);
    RequestAddress();
}

// With the album there, or for a file, the address alone is tried again. If the details had
// failed, the whole way starts over, with the question to the history before them as in PlayWish.
void CPlayerWndPlayStart::RetryStart()
{
    if (!wish_.is_online || !drama_detail_.episodeVo.empty())
        return RequestAddress();
    AskWhereStopped();
    RequestDetail();
}

void CPlayerWndPlayStart::ShowInvalidPanel(bool show)
{
    // Prepare hides the panel for every film, mostly when it was not up. Going on then would bring
    // back a cover that this panel has not stowed.
    if (media_invalid_retry_box_->IsVisible() == show)
        return;
    media_invalid_retry_box_->SetVisible(show);
    if (!show) {
        player_client_->Show(false);
        return StowCover(false);
    }
    player_client_->Hide(false);
    StowCover(true);
    if (IsSidebarHidden())
        ShowSidebar(true); // the buttons of the window are there
    // The focus is passed on only if this window had it, so the panel takes it from no other.
    if (platform::GetFocus() == GetHWND())
        GoOnByKey();
}

void CPlayerWndPlayStart::StopWithNotice(const std::wstring& text_id)
{
    // Stops first, so that the notice stands over a film that has ended and no late answer starts
    // it again.
    Stop(0);
    ShowInWholeWindow([this, text_id] {
        if (cover_)
            cover_->ShowNotice(text_id);
    });
}

CPlayerSkipTip::Marks CPlayerWndPlayStart::GetSkipMarks() const
{
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    if (!episode || play_info_.businessType != kBusinessWithMarks)
        return {};
    const auto in_film = [this](std::uint32_t second) {
        // Multiplied in 64 bits, because a large number of seconds would overflow 32, and cut at
        // the length: 90 gives 90000, while 5000 in a film of 2700000 ms gives 2700000.
        return static_cast<int>(std::min<std::int64_t>(second * std::int64_t{1000}, front_.LengthMs()));
    };
    // For the last episode the next number is 0, as episode[1] would lie beyond the list.
    return {.intro_start_ms = in_film(play_info_.introMark.markStarTimeIndex),
            .intro_end_ms = in_film(play_info_.introMark.markEndTimeIndex),
            .credits_start_ms = in_film(play_info_.creditsMark.markStarTimeIndex),
            .next_episode = episode == &drama_detail_.episodeVo.back() ? 0 : episode[1].seriesNo};
}

// Only for a free episode. A paid one would still be kept back after signing in.
bool CPlayerWndPlayStart::NeedsOnlyLogin() const
{
    const channel::EpisodeStruct* episode = FindEpisode(front_.record.episodeId);
    return episode && episode->paidMode == 0 && !IsViewerSignedIn();
}

// ---- Files and addresses

void CPlayerWndPlayStart::StartFile()
{
    if (IsFullScreen())
        ShowSidebar(false);
    if (wish_.file.empty())
        return StartAddress(wish_.url);
    request_.Cancel();
    // The disk is asked on another thread, so a slow one does not hold up the window. The answer
    // comes through request_, and is dropped if another film was asked for meanwhile.
    uthread::AskThread(
        uthread::DOWNLOAD_DISK,
        [file = wish_.file] {
            using utility::fs::FileSystem;
            // The path as it stands is tried first, then what LocalPath makes of it. If neither
            // exists the address is empty, and StartAddress shows the notice.
            const std::wstring found = FileSystem::path_file_exists(file) ? file : utility::fs::LocalPath(file);
            return FileSystem::path_file_exists(found) ? FileAddress(found) : std::string();
        },
        request_.ToWeakCallback([this](const std::string& url) { StartAddress(url); }));
}

void CPlayerWndPlayStart::StartAddress(const std::string& url)
{
    if (url.empty())
        return StopWithNotice(L"STRID_FILE_MISSING");
    // Does for files and bare addresses what StartEpisode and OnAddress do for an album: it fills
    // the record, finds the place and starts the engine.
    front_.record.episodeId = wish_.episode_id;
    front_.record.url = url;
    front_.record.definition = wish_.definition;
    if (wish_.position_ms < 0)
        wish_.position_ms = GetLocalHistoryProgress(wish_.episode_id) * 1000;
    front_.length_ms = SeenLengthMs(wish_.episode_id);
    // A file that was not watched before has a length of 0 here, so its place is left alone.
    if (IsNearEnd(wish_.position_ms, front_.length_ms))
        wish_.position_ms = 0;
    GiveToEngine();
}
