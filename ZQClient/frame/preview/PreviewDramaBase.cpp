/*
 * Runs at most one preview at a time for all owners, the current one being playing_owner.
 * PreviewDrama creates the cover, sets a repeating check going and starts CPreviewPlayer, whose
 * reports come back through the back anchor to HandlePreviewMessage. A failed try is replaced by a
 * new one with a new anchor, while the cover and the checks go on. StopPreview is the common end
 * and can happen inside many of the steps, so code that goes on after such a step must look at
 * cover_ again.
 */
#include "ZQClient/frame/preview/PreviewDramaBase.h"

#include <glog/logging.h>

#include "SimplePlayer/preview/PreviewAnchorWindow.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/frame/preview/PreviewPlayer.h"
#include "ZQClient/frame/preview/PreviewSimpCvrWnd.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Client.h"

namespace {

constexpr int kBetweenChecks = 50; // milliseconds
constexpr int kMostRetries = 2;
constexpr int kVolumeForSilence = 50; // who switches the sound on wants to hear something

// Not owning. The destructor calls StopPreview, which clears it, so it does not outlive the object
// it points to.
CPreviewDramaBase* playing_owner = nullptr;

CPreviewPlayer& Player()
{
    return CPreviewPlayer::GetInstance();
}

void Place(HWND window, ui::CPoint corner, ui::CSize size)
{
    // The video window is null until the player has reported it, so a null window is simply passed
    // over.
    if (window)
        platform::SetWindowPos(window, nullptr, corner.x, corner.y, size.cx, size.cy, SWP_NOZORDER | SWP_NOACTIVATE);
}

// The small player stays on top anyway: who chooses the next film beside it need not click the page first.
bool IsInUseBesidePlayer(HWND page)
{
    const HWND front = GetFamilyHead(platform::GetForegroundWindow());
    const HWND under_mouse = GetFamilyHead(platform::WindowFromPoint(platform::GetCursorPos()));
    return (platform::GetWindowExtendedStyle(front) & WS_EX_TOPMOST) && under_mouse == GetFamilyHead(page);
}

int ChooseVolume()
{
    CPlayerInterface* player = GetPlayerInterface();
    const int volume = player ? player->GetVolume() : 0;
    // A volume of 30 stays 30, while 0 or a missing player gives 50. Muting is sent separately, so
    // with a volume of 0 switching the sound on would change nothing.
    return volume > 0 ? volume : kVolumeForSilence;
}

} // namespace

CPreviewDramaBase::~CPreviewDramaBase()
{
    StopPreview();
}

// ---- Start and end

void CPreviewDramaBase::PreviewDrama(ui::Control* source, const PreviewRequest& request)
{
    // The same control asked for again leaves its running preview alone. StopPreview clears
    // source_, so after an end it can start anew.
    if (!source || source == source_ || !platform::IsWindowVisible(window_.GetHWND()) || !IsInFront())
        return;
    // This also ends an earlier preview of this same owner. It must come before the assignment,
    // since StopPreview does nothing for an object that is not playing_owner.
    if (playing_owner)
        playing_owner->StopPreview();
    playing_owner = this;
    source_ = source;
    request_ = request;
    failures_ = 0;
    // From here on failures can use StopPreview to clean up, because playing_owner is already set.
    if (IsCursorOutsidePreview() || !CreateCover())
        return StopPreview();
    CheckPreviewIn(kBetweenChecks);
    StartPlaying();
    // StartPlaying may have ended in StopPreview, and then the cover is gone.
    if (cover_)
        cover_->ShowWindow(true, false);
    RefreshViewer(false);
}

bool CPreviewDramaBase::CreateCover()
{
    const bool is_hover = request_.kind == PREVIEW_HOVER_POP;
    IPreviewSimpCvrWndBase* cover = nullptr;
    if (is_hover)
        cover = new CHoverPopWndSimpCvrWnd(*this);
    else
        cover = new CComingPreviewSimpCvrWnd(*this);
    if (!cover->Create(window_.GetHWND(),
                       is_hover ? L"HoverPopWndSimplifiedCoverWindow" : L"ComingPreviewSimplifiedCoverWindow",
                       kPopupParentStyle, WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE)) {
        LOG(ERROR) << "CPreviewDramaBase::PreviewDrama Window create failed.";
        return false;
    }
    cover_ = cover;
    // Noted before the cover can be clicked, so that StopPreview can give the focus back.
    focus_before_ = platform::GetFocus();
    return true;
}

void CPreviewDramaBase::StartPlaying()
{
    // A negative loop start gives startMs 0, but loopStartMs passes it on unchanged.
    PreviewStartBlock preview{.startMs = std::max(request_.loop.start, 0),
                              .volume = ChooseVolume(),
                              .loopStartMs = request_.loop.start,
                              .loopEndMs = request_.loop.end,
                              .previewKind = request_.kind};
    FillTextField(preview.uuid, utility::uuid::GenerateGUID());
    const bool is_stream = request_.url.starts_with("https://") || request_.url.starts_with("http://");
    if (!is_stream || !FillTextField(preview.url, request_.url)) {
        LOG(ERROR) << "CPreviewDramaBase::StartPlaying the preview's address cannot be played.";
        return StopPreview();
    }
    // The anchor has to exist before Play, because its handle is the address to which the player
    // reports.
    back_anchor_ = CPreviewAnchorWindow::CreateIn(window_.GetHWND(), L"ZQClientPreviewBackAnchor",
                                                  std::bind_front(&CPreviewDramaBase::HandlePreviewMessage, this));
    // Forgetting the old place makes AttachPreviewToOwner place the new anchor even when the
    // control has not moved.
    placed_ = {};
    if (!back_anchor_ || !AttachPreviewToOwner())
        return StopPreview();
    preview.notifyWindow = back_anchor_->GetHWND();
    Player().Play(preview);
}

void CPreviewDramaBase::StopPlaying()
{
    // An answer still on its way must not start playing after this.
    new_address_.Cancel();
    video_window_ = nullptr;
    if (back_anchor_)
        back_anchor_->RetireUntilEmpty();
    back_anchor_ = nullptr;
    Player().Stop(); // also when its window has gone
}

void CPreviewDramaBase::StopPreview()
{
    if (playing_owner != this)
        return;
    // Cleared first, so that a nested call during the steps below returns at once.
    playing_owner = nullptr;
    source_ = nullptr;
    next_check_.Cancel();
    StopPlaying();
    // The local reference keeps the cover alive until its window is destroyed, while cover_ is
    // already null for whatever is called in between.
    if (const ui::Ref<IPreviewSimpCvrWndBase> cover = std::exchange(cover_, nullptr)) {
        cover->SetClosing();
        // Only a focus that the cover itself holds is given back; one that has moved elsewhere is
        // left there. This must precede DestroyWindow, after which the cover can no longer hold
        // it.
        if (platform::GetFocus() == cover->GetHWND() && platform::IsWindowVisible(focus_before_))
            platform::SetFocus(focus_before_);
        platform::DestroyWindow(cover->GetHWND());
    }
}

// ---- Where it is, and whether it is still wanted

void CPreviewDramaBase::StopPreviewIfLeft()
{
    if (playing_owner == this && IsCursorOutsidePreview())
        StopPreview();
}

void CPreviewDramaBase::CheckPreviewIn(int milliseconds)
{
    const auto check = [this] {
        // The order matters: the windows follow the control before the cursor is looked at, and
        // the first failing condition ends the preview.
        if (IsInFront() && AttachPreviewToOwner() && !IsCursorOutsidePreview())
            CheckPreviewIn(kBetweenChecks);
        else
            StopPreview();
    };
    // Leaves one pending check at most, so CheckPreviewSoon replaces the waiting check and does
    // not start a second chain.
    next_check_.Cancel();
    nbase::PostDelayedTaskToThread(uthread::UI, next_check_.ToWeakCallback(check),
                                   std::chrono::milliseconds(milliseconds));
}

bool CPreviewDramaBase::IsCursorOutsidePreview()
{
    return !IsCursorOnPreview();
}

bool CPreviewDramaBase::IsCursorOnPreview() const
{
    return source_ && IsMouseOver(*source_);
}

bool CPreviewDramaBase::IsInFront() const
{
    const HWND front = platform::GetForegroundWindow();
    const HWND top = platform::GetTopLevel(window_.GetHWND());
    // A window that takes no activation stays behind its owner in this respect, so the owner in
    // front counts as well. For other windows it does not.
    const bool leaves_focus = platform::GetWindowExtendedStyle(top) & WS_EX_NOACTIVATE;
    return front && (front == top || (cover_ && front == cover_->GetHWND()) ||
                     (leaves_focus && front == platform::GetOwner(top)) || IsInUseBesidePlayer(top));
}

bool CPreviewDramaBase::AttachPreviewToOwner()
{
    const ui::Control* source = source_;
    if (!cover_ || !source || !source->IsVisible() || !platform::IsWindowVisible(window_.GetHWND()))
        return false;
    const ui::UiRect whole = source->GetPosWithScrollOffset();
    const ui::UiRect part = source->GetPartInSight();
    if (part.IsEmpty())
        return false;
    // The cover is a pop-up placed in screen coordinates and does not move along with its owner,
    // so it is placed at each check. The anchor is a child window and moves with its parent, hence
    // the early return below.
    Place(cover_->GetHWND(), platform::ClientToScreen(window_.GetHWND(), part.GetTopLeft()), part.GetSize());
    if (!back_anchor_ || (whole == placed_ && part == placed_in_sight_))
        return true;
    placed_ = whole;
    placed_in_sight_ = part;
    Place(back_anchor_->GetHWND(), part.GetTopLeft(), part.GetSize());
    platform::SetRoundCorners(back_anchor_->GetHWND(), source->GetBorderRound());
    // Relative to the anchor, which cuts off the rest. For a control 200 high at y = -50 with its
    // visible part at y = 0 and 150 high, the video lies at -50 in the anchor and loses its top 50
    // rows.
    Place(video_window_, whole.GetTopLeft() - part.GetTopLeft(), whole.GetSize());
    return true;
}

// ---- What its player reports

void CPreviewDramaBase::HandlePreviewMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (!cover_)
        return StopPreview();
    switch (message) {
    case UWM_PREVIEW_ANCHOR_CREATED:
        return OnAnchorCreated(wParam ? reinterpret_cast<HWND>(lParam) : nullptr);
    case UWM_PREVIEW_BUFFERING:
        // Zero means that buffering has ended and there is a picture to show.
        if (!wParam)
            ShowPreviewAnchor();
        return cover_->ShowLoading(wParam != 0);
    case UWM_PREVIEW_MUTE_CHANGED:
        return cover_->SetMuteIcon(wParam != 0);
    case UWM_PREVIEW_ERROR:
        return RetryPreviewDrama(false);
    case UWM_PREVIEW_STOP:
    case WM_DESTROY: // with the owner's window
        return StopPreview();
    }
}

// A second time when the client's own engine takes over.
void CPreviewDramaBase::OnAnchorCreated(HWND video_window)
{
    video_window_ = video_window;
    // The new video window has not been placed yet, so an unchanged control must not lead to the
    // early return.
    placed_ = {};
    if (!video_window || !AttachPreviewToOwner())
        return StopPreview();
    // On a second call the anchor may already be visible; it stays hidden until buffering ends
    // again.
    back_anchor_->ShowWindow(false);
    cover_->ShowLoading(true);
    Player().ShowVideoWindow();
}

void CPreviewDramaBase::ShowPreviewAnchor()
{
    failures_ = 0;
    back_anchor_->ShowWindow(true, false);
}

void CPreviewDramaBase::RetryPreviewDrama(bool manual)
{
    if (!source_ || !cover_)
        return StopPreview();
    // StopPlaying and not StopPreview: source, cover and checks are still needed for the next try.
    StopPlaying();
    failures_ = manual ? 0 : failures_ + 1;
    LOG_IF(WARNING, !manual) << "CPreviewDramaBase::RetryPreviewDrama the preview failed, time " << failures_;
    // Failures 1 and 2 start again, the third exceeds 2 and leaves the choice to the user. A
    // picture that got moving or a manual retry sets the count back to 0.
    if (failures_ > kMostRetries)
        return cover_->ShowRetry();
    cover_->ShowLoading(true);
    // Without a content id there is nothing to ask a new address for, so the same one is tried
    // again.
    if (request_.content.id == 0)
        return StartPlaying();
    CDataCenter::GetInstance().RequestSimplePlayInfo(
        GetViewerToken(), request_.content.category, std::to_string(request_.content.id),
        new_address_.ToWeakCallback([this](const std::string& answer) { OnDramaRePlayDataResponse(answer); }));
}

void CPreviewDramaBase::OnDramaRePlayDataResponse(const std::string& answer)
{
    const std::string url = answer.empty() ? "" : channel::drama_parser::ParsePreview(answer).playUrl;
    // An answer without an address counts as a failed try, so repeated empty answers also end at
    // the retry button.
    if (url.empty())
        return RetryPreviewDrama(false);
    request_.url = url;
    StartPlaying();
}

// ---- What its cover tells

void CPreviewDramaBase::OnPictureClick()
{
    const ui::Ref<ui::Control> source = source_; // it may go with the preview
    StopPreview();
    if (source)
        source->Activate();
}

void CPreviewDramaBase::TogglePreviewMute()
{
    // The cover's icon is not touched here; it follows when UWM_PREVIEW_MUTE_CHANGED arrives.
    Player().SetMuted(!Player().IsMuted());
}
