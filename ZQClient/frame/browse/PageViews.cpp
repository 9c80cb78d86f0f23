/*
 * Switches what lies over a page between the grey shapes, the empty view, the failure view and
 * nothing. Find has to succeed first, because the other methods use its controls unchecked.
 */
#include "ZQClient/frame/browse/PageViews.h"

#include <chrono>
#include <utility>

#include "ZQClient/ui/windows/Skin.h"
#include "platform/nbase/WorkerThreads.h"

using namespace std::chrono_literals;

namespace {

constexpr auto kBeforeRing = 1s;

} // namespace

bool CPageViews::Find(ui::Box* skin, const std::function<void()>& try_again)
{
    return FindParts(skin, {{L"loading_box", loading_box_},
                            {L"loading_ring", ring_},
                            {L"empty_box", empty_box_},
                            {L"net_disconnect_box", net_disconnect_box_},
                            {L"failure", failure_}}) &&
           WhenClicked(skin, L"net_refresh", try_again);
}

void CPageViews::SetFailure(const wchar_t* text_id)
{
    failure_->SetTextId(text_id);
}

void CPageViews::Show(View view)
{
    // Showing Loading twice does not start the second before the ring anew.
    if (std::exchange(view_, view) == view)
        return;
    loading_box_->SetVisible(view == Loading);
    empty_box_->SetVisible(view == Empty);
    net_disconnect_box_->SetVisible(view == Failed);
    ring_->SetVisible(false);
    // Drops a ring still waiting from an earlier Loading, which would otherwise turn visible after
    // the view has changed.
    ring_timer_.Cancel();
    if (view == Loading)
        nbase::PostDelayedTaskToThread(uthread::UI, ring_timer_.ToWeakCallback([this] { ring_->SetVisible(true); }),
                                       kBeforeRing);
}
