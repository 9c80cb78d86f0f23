/*
 * Drives the video engine from the UI thread without waiting for it. Playback requests go through
 * AskEngine, which posts them to thread PLAYER with the play number of their side and drops them
 * there if a new play or a stop has raised it meanwhile; answers are posted back and checked once
 * more. front_ is the side that the viewer sees, back_ a second stream that SwapEngines can put in
 * its place. A stop retires the anchor window at once but destroys it only after the engine has
 * stopped. The first anchor has to exist before InitPlayerKernel, which passes its handle to the
 * engine.
 */
#include "ZQClient/frame/player/PlayerWndInternal.h"

#include <algorithm>
#include <glog/logging.h>
#include <stdexcept>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/ipc/IPCMessage.h"
#include "ZQClient/frame/player/PlayerAnchorWindow.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Window.h"
#include "player/EngineArguments.h"
#include "player/VLCPlayer.h"
#include "utility/FileSystem.h"
#include "utility/Log.h"
#include "utility/String.h"

namespace {

constexpr std::chrono::milliseconds kUntilAskedAgain{500};

PlayerSide MakeSide()
{
    // Tasks on thread PLAYER hold copies of both pointers, so engine and counter outlive a side
    // that is replaced. The counter is atomic because the UI thread raises it while PLAYER reads
    // it.
    PlayerSide side;
    side.engine = std::make_shared<player::VLCPlayer>();
    side.play_number = std::make_shared<std::atomic<int>>(0);
    return side;
}

} // namespace

// ---- Start

CPlayerWndInternal::CPlayerWndInternal()
{
    front_ = MakeSide();
}

CPlayerWndInternal::~CPlayerWndInternal() = default;

bool CPlayerWndInternal::InitWnd_InitControl()
{
    if (!CPlayerWndBaseAndInit::InitWnd_InitControl())
        return false;
    if (!CreateAnchor(front_))
        throw std::runtime_error("player anchor window create failed.");
    ShowFrontAnchor();
    InitPlayerKernel();
    return true;
}

bool CPlayerWndInternal::InitWnd_InitListener()
{
    WhenAnnounced(*this, EVENT_ID_CLIENT_RESTARTING, [this] { KeepVolume(); });
    return CPlayerWndBaseAndInit::InitWnd_InitListener();
}

bool CPlayerWndInternal::CreateAnchor(PlayerSide& side)
{
    auto* anchor = new CPlayerAnchorWindow;
    anchor->SetBack(&side == &back_);
    anchor->SetDisplayMode(display_mode_);
    side.anchor = anchor;
    return CreateWindowLogged(*anchor, GetHWND(), L"ZQClientPlayerAnchorWindowClass", WS_CHILD | WS_CLIPCHILDREN,
                              "CPlayerWndInternal::CreateAnchor", false);
}

void CPlayerWndInternal::ShowFrontAnchor()
{
    if (front_.anchor)
        front_.anchor->ShowWindow(true, false);
    UpdateAnchorLayout();
}

// It takes a while, but whoever wants to play something meanwhile only waits for that.
void CPlayerWndInternal::InitPlayerKernel()
{
    CZQClientEnvManager& env = CZQClientEnvManager::GetInstance();
    const env::PlayerSettings settings = env.GetSettings().player;
    // A setting outside 0 to 100 means full volume: -1 and 101 both become 100, while 0 stays 0.
    preferred_volume_ = settings.volume < 0 || settings.volume > 100 ? 100 : settings.volume;

    InitEngine(front_, "player.");
}

void CPlayerWndInternal::InitEngine(PlayerSide& side, const std::string& log_name)
{
    // Posted directly and not through AskEngine, since a play that begins meanwhile would raise
    // the number and the engine would stay uninitialised. A preferred volume of 0 starts it at
    // kDefaultVolume; DoInternalPlay sets the volume of the play later.
    nbase::PostTaskToThread(uthread::PLAYER, [engine = side.engine, log_name, anchor = side.anchor->GetHWND(),
                                              keep_logs = CZQClientEnvManager::GetInstance().extra_log,
                                              volume = preferred_volume_ > 0 ? preferred_volume_ : kDefaultVolume] {
        const std::int64_t start = NowInMs();
        engine->Init(anchor, player::EngineLogFile(log_name, keep_logs), true, volume);
        LOG(INFO) << "CPlayerWndInternal::InitEngine init player kernel elapsed " << (NowInMs() - start) / 1000.0
                  << "seconds.";
    });
}

// ---- The engine

void CPlayerWndInternal::AskEngine(const PlayerSide& side, EngineTask task)
{
    // The number is read now and compared when the task runs: asked at 4, a stop makes it 5, and
    // the task does nothing. The shared pointers keep engine and counter alive until then.
    nbase::PostTaskToThread(uthread::PLAYER, [engine = side.engine, current = side.play_number,
                                              number = side.play_number->load(), task = std::move(task)] {
        if (*current == number)
            task(*engine);
    });
}

template <typename Answer>
void CPlayerWndInternal::AskEngine(const PlayerSide& side, std::function<Answer(player::VLCPlayer& engine)> ask,
                                   std::function<void(PlayerSide& side, Answer answer)> take)
{
    // The side may have become the other one by then.
    const auto answered = [this, take = std::move(take), current = side.play_number,
                           number = side.play_number->load()](const Answer& answer) {
        // The first test compares numbers, the second pointers. The counter stays with its side
        // through a swap, so its address tells whether that side is now front_ or back_.
        if (*current == number)
            take(front_.play_number == current ? front_ : back_, answer);
    };
    AskEngine(side, [ask = std::move(ask), callback = std::function<void(const Answer&)>(ToWeakCallback(answered))](
                        player::VLCPlayer& engine) {
        nbase::PostTaskToThread(uthread::UI, [callback, answer = ask(engine)] { callback(answer); });
    });
}

HWND CPlayerWndInternal::GetAnchorHWND()
{
    return front_.anchor ? front_.anchor->GetHWND() : nullptr;
}

void CPlayerWndInternal::DoInternalPlay(const EnginePlay& play)
{
    // Raised before AskEngine reads it, so what was asked for the previous play is dropped and the
    // task below carries the new number.
    ++*front_.play_number;
    front_.is_silent = IsSilent();
    LOG(INFO) << "CPlayerWndInternal::DoInternalPlay [PLAY] play episode " << front_.record.episodeId
              << " prepare, PLAYER set player url=" << utility::log::WithoutQueries(play.url);
    AskEngine<bool>(
        front_,
        [play, uuid = front_.record.uuid, mute = front_.is_silent](player::VLCPlayer& engine) {
            engine.Play(play.url);
            // The default of -1 and 0 both begin at the start without a seek. In SwapEngines 0 is
            // a real position, because that stream may already stand elsewhere.
            if (play.start_ms > 0)
                engine.SetTime(play.start_ms);
            engine.SetRate(play.rate);
            engine.SetVolume(play.volume);
            engine.SetUUID(uuid);
            engine.SetMute(mute);
            return engine.HasEngine();
        },
        [this](PlayerSide&, bool has_engine) {
            if (!has_engine)
                OnEngineIncomplete();
        });
    SetSpeed(play.rate, 1);
}

void CPlayerWndInternal::StartPlayerKernel()
{
    AskEngine(front_, [window = GetHWND()](player::VLCPlayer& engine) {
        if (engine.Start())
            platform::SendMessage(window, UWM_SET_PLAY_STATE, PLAY_STATE_PLAYING, 0);
    });
}

void CPlayerWndInternal::PausePlayerKernel(int paused_state)
{
    AskEngine(front_, [window = GetHWND(), paused_state](player::VLCPlayer& engine) {
        if (engine.Pause() && paused_state != 0)
            platform::SendMessage(window, UWM_SET_PLAY_STATE, static_cast<WPARAM>(paused_state), -1);
    });
}

void CPlayerWndInternal::SetPlayerKernelTime(int ms)
{
    AskEngine(front_, [ms](player::VLCPlayer& engine) { engine.SetTime(ms); });
}

void CPlayerWndInternal::SetPlayerKernelVolume(int volume)
{
    AskEngine(front_, [volume](player::VLCPlayer& engine) { engine.SetVolume(volume); });
}

void CPlayerWndInternal::SetPlayerKernelRate(float rate)
{
    AskEngine(front_, [rate](player::VLCPlayer& engine) { engine.SetRate(rate); });
}

void CPlayerWndInternal::SetPlayerKernelMute(bool mute)
{
    // is_muted_ keeps what was asked for, is_silent what the engine is told. Unmuting while
    // wish_.pause is not 0 therefore still sends a mute.
    is_muted_ = mute;
    front_.is_silent = IsSilent();
    AskEngine(front_, [mute = front_.is_silent](player::VLCPlayer& engine) { engine.SetMute(mute); });
}

void CPlayerWndInternal::AskVideoSize()
{
    // The size goes into the side that was asked, not simply into front_, as the two may have been
    // swapped before the answer comes.
    AskEngine<SIZE>(
        front_, [](player::VLCPlayer& engine) { return engine.GetResolution(); },
        [](PlayerSide& side, SIZE size) { side.video_size = size; });
}

void CPlayerWndInternal::CheckPicture()
{
    AskEngine<bool>(
        front_, [](player::VLCPlayer& engine) { return engine.LacksPicture(); },
        [this](PlayerSide&, bool lacks_picture) {
            if (lacks_picture)
                OnEngineIncomplete();
        });
}

// The engine may draw until it has stopped, so the window that it draws into goes last. What comes next gets a new one,
// which hears nothing of the old stream.
void CPlayerWndInternal::InternalStop()
{
    InternalStopBack();
    // The new anchor is made between retiring and stopping: RetireAnchor empties front_.anchor,
    // and StopSide reads the new one to tell the engine where to draw next.
    const HWND old_window = RetireAnchor(front_);
    CreateAnchor(front_);
    ShowFrontAnchor();
    StopSide(front_, old_window);
}

HWND CPlayerWndInternal::RetireAnchor(PlayerSide& side)
{
    // From here on, tasks and answers of the old stream are dropped, though the engine itself runs
    // until StopSide ends it.
    ++*side.play_number;
    side.subtitles.clear();
    side.record.addedSubtitleUrls.clear();
    side.record.hasAddedSubtitle = false;
    side.track = side.last_track = -1;
    // The side loses its anchor at once, which for back_ makes HasBackStream false. The native
    // window lives on, and the caller has to pass its handle to StopSide to have it destroyed.
    CPlayerAnchorWindow* const anchor = std::exchange(side.anchor, nullptr);
    if (!anchor)
        return nullptr;
    anchor->Retire();
    return anchor->GetHWND();
}

void CPlayerWndInternal::StopSide(const PlayerSide& side, HWND old_window)
{
    const HWND new_window = side.anchor ? side.anchor->GetHWND() : nullptr;
    // Not sent through AskEngine, since a new play may raise the number before this runs, and the
    // stop would be skipped.
    const auto stop = [engine = side.engine, new_window] {
        engine->Stop();
        engine->SetPlayerAnchorWnd(new_window);
    };
    uthread::AskThread(uthread::PLAYER, stop, [old_window] { platform::DestroyWindow(old_window); });
}

// ---- A second stream

void CPlayerWndInternal::DoInternalBackPlay(const EnginePlay& play)
{
    InternalStopBack();
    // The engine is built for the first such stream and reused by later ones, as InternalStopBack
    // keeps back_.engine and its counter.
    const bool is_first = !back_.engine;
    if (is_first)
        back_ = MakeSide();
    if (!CreateAnchor(back_))
        return;
    back_.position_ms = play.start_ms;
    back_.pause = 0;
    // The new anchor lies at the bottom with the rectangle of the visible picture, so it already
    // has the right size when it is swapped in.
    const ui::UiRect place = player_client_->GetPos();
    platform::SetWindowPos(back_.anchor->GetHWND(), HWND_BOTTOM, place.left, place.top, place.GetWidth(),
                           place.GetHeight(), SWP_NOACTIVATE);
    if (is_first)
        InitEngine(back_, "player.back.");
    LOG(INFO) << "CPlayerWndInternal::DoInternalBackPlay [PLAY] back play episode " << front_.record.episodeId
              << " prepare, PLAYER set player url=" << utility::log::WithoutQueries(play.url);
    AskEngine(back_, [play, anchor = back_.anchor->GetHWND()](player::VLCPlayer& engine) {
        // A reused engine was left with a null window by StopSide, because RetireAnchor had
        // already emptied back_.anchor.
        engine.SetPlayerAnchorWnd(anchor);
        engine.Play(play.url);
        engine.SetMute(1);
        engine.SetTime(play.start_ms);
        engine.SetRate(play.rate);
    });
}

bool CPlayerWndInternal::HasBackStream() const
{
    return back_.anchor;
}

void CPlayerWndInternal::PauseBackPlayerKernel()
{
    AskEngine(back_, [](player::VLCPlayer& engine) { engine.Pause(); });
}

void CPlayerWndInternal::SetBackPlayerKernelTime(int ms)
{
    AskEngine(back_, [ms](player::VLCPlayer& engine) {
        engine.SetTime(ms);
        engine.Start();
    });
}

void CPlayerWndInternal::InternalStopBack()
{
    back_work_.Cancel();
    back_.record = {};
    if (HasBackStream())
        StopSide(back_, RetireAnchor(back_));
}

void CPlayerWndInternal::SwapEngines(const EnginePlay& play, bool start)
{
    // Whole sides change places, with engine, counter, anchor and record. back_ has to hold a
    // stream, and its record needs its uuid by now, since DoInternalBackPlay left that record
    // empty.
    std::swap(front_, back_);
    front_.anchor->SetBack(false);
    back_.anchor->SetBack(true);
    front_.is_silent = IsSilent();
    AskEngine(front_, [play, start, uuid = front_.record.uuid, mute = front_.is_silent](player::VLCPlayer& engine) {
        if (play.start_ms >= 0)
            engine.SetTime(play.start_ms);
        engine.SetRate(play.rate);
        engine.SetVolume(play.volume);
        engine.SetUUID(uuid);
        engine.SetMute(mute);
        if (start)
            engine.Start();
    });
    // After the swap back_ holds the old stream, so InternalStopBack ends that one, once the new
    // picture is shown.
    ShowFrontAnchor();
    InternalStopBack();
}

// ---- Subtitles

std::wstring CPlayerWndInternal::SubtitleFile(const channel::SubTitleStruct& subtitle)
{
    using utility::fs::FileSystem;
    // TakeSubtitleTracks finds tracks by this path, so the same URL has to give the same name
    // every time.
    return FileSystem::get_subtitle_cache_dir() + FileSystem::generate_file_name(subtitle.subtitlingUrl, {});
}

void CPlayerWndInternal::AddSubtitleOnPLAYER(const channel::SubTitleStruct& subtitle, bool select)
{
    // The engine knows the file address, the record the original URL. A file that was added before
    // gives false, so its URL is not recorded twice.
    AskEngine<bool>(
        front_,
        [address = FileAddress(SubtitleFile(subtitle)), select](player::VLCPlayer& engine) {
            return !engine.GetAddedSubtitleUrls().contains(address) && engine.AddSubTitle(address, select);
        },
        [url = subtitle.subtitlingUrl](PlayerSide& side, bool added) {
            if (!added)
                return;
            side.record.hasAddedSubtitle = true;
            side.record.addedSubtitleUrls.push_back(url);
        });
}

void CPlayerWndInternal::AskSubtitleTracks()
{
    AskEngine<std::vector<player::Subtitle>>(
        front_, [](player::VLCPlayer& engine) { return engine.GetSubtitleList(); },
        [this](PlayerSide& side, const std::vector<player::Subtitle>& tracks) {
            const auto ask_again = [this, current = side.play_number, number = side.play_number->load()] {
                if (*current == number) // else another film plays, which may have no subtitles
                    AskSubtitleTracks();
            };
            if (tracks.empty()) // the engine was too busy to answer
                return RunLater(kUntilAskedAgain, ask_again);
            TakeSubtitleTracks(tracks);
            CEventBus::Instance().NotifyNumber(EVENT_ID_SUBTITLES_CHANGED, 0);
        });
}

// The film may have tracks of its own, and a file without subtitles has none.
void CPlayerWndInternal::TakeSubtitleTracks(const std::vector<player::Subtitle>& tracks)
{
    // The list is rebuilt from the record and keeps only what the engine has as a track: with
    // tracks 2, 3 and 4, where 2 is the film's own, two entries remain, with trackId 3 and 4.
    front_.subtitles.clear();
    for (channel::SubTitleStruct subtitle : front_.record.subtitles) {
        const auto track = std::ranges::find(tracks, FileAddress(SubtitleFile(subtitle)), &player::Subtitle::location);
        if (track == tracks.end())
            continue;
        subtitle.trackId = track->id;
        front_.subtitles.push_back(subtitle);
    }
    std::ranges::sort(front_.subtitles, {}, &channel::SubTitleStruct::trackId);
    // The viewer's choice was added first.
    if (is_subtitle_on_ && front_.track == -1 && !front_.subtitles.empty())
        SetSubtitle(front_.subtitles.front().trackId);
}

// In the order of the album's details. None until the engine has them all.
std::vector<channel::SubTitleStruct> CPlayerWndInternal::GetSubtitles()
{
    std::vector<channel::SubTitleStruct> list = front_.record.subtitles;
    const std::vector<channel::SubTitleStruct> known = GetPlayerSubtitleList();
    // front_.subtitles holds only entries taken from the record, so equal sizes mean that none was
    // left out. The find below is dereferenced without a test on that ground, which holds as long
    // as both lists come from the same record.
    if (known.size() != list.size())
        return {};
    for (channel::SubTitleStruct& subtitle : list)
        subtitle.trackId =
            std::ranges::find(known, subtitle.subtitlingUrl, &channel::SubTitleStruct::subtitlingUrl)->trackId;
    return list;
}

void CPlayerWndInternal::SetPlayerKernelSubtitle(int track)
{
    front_.track = track;
    // Turning subtitles off sends -1 but leaves last_track alone, so that SetSubtitleOn can return
    // to the earlier choice.
    if (track != -1)
        front_.last_track = track;
    AskEngine(front_, [track](player::VLCPlayer& engine) { engine.SetSubtitle(track); });
}

int CPlayerWndInternal::SetSubtitleOn(bool on)
{
    is_subtitle_on_ = on;
    const int first = front_.subtitles.empty() ? -1 : front_.subtitles.front().trackId;
    // Off gives -1. On gives the last track, say 3; without one, the lowest id; and with no tracks
    // at all -1, until TakeSubtitleTracks picks one because is_subtitle_on_ is set.
    SetPlayerKernelSubtitle(!on ? -1 : front_.last_track != -1 ? front_.last_track : first);
    return 1;
}

// ---- The window

bool CPlayerWndInternal::StopAndQuit()
{
    Stop(1);
    KeepVolume();
    return true;
}

void CPlayerWndInternal::OnCloseWnd()
{
    DoClosePlayer(true);
    CPlayerWndBaseAndInit::OnCloseWnd();
}

void CPlayerWndInternal::DoClosePlayer(bool)
{
    // Stop comes before ResetPlayData, while front_.record still tells what was playing.
    Stop(0);
    KeepVolume();
    if (platform::GetWindowExtendedStyle(GetHWND()) & WS_EX_TOPMOST) {
        platform::SetWindowPos(GetHWND(), HWND_NOTOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        ShowMainFrameButton(true);
        ShowTopmostButtons(false);
    }
    ResetPlayData();
    SetSpeed(1.0f, 1);
    SetPlayState(PLAY_STATE_CLOSED);
}

void CPlayerWndInternal::ResetPlayData()
{
    wish_ = {};
    drama_detail_ = {};
    front_.record = {};
    front_.definitions.clear();
    SetMediaTitle({});
}

void CPlayerWndInternal::ResetPlayRecord()
{
    // Unlike ResetPlayData this leaves wish_, drama_detail_, the definitions and the title as they
    // are.
    front_.record = {};
    front_.has_cuts = false;
}

void CPlayerWndInternal::SetMediaTitle(const std::wstring& title)
{
    // Without a title the window still gets a caption, the general one, while media_title_ is left
    // blank.
    SetTitleText(title.empty() ? ipc::kMainWindowTitle : title);
    media_title_->SetText(title);
}
