#pragma once

#include <cstdint>
#include <string>

#include "ZQClient/ui/cards/CardActions.h"

namespace ui {
class Control;
}

enum PreviewKind : int { PREVIEW_COMING_SOON = 0, PREVIEW_HOVER_POP = 1 };

// The stretch that a preview repeats, in milliseconds. Negative: it plays once, from the start.
struct PreviewLoop {
    int start = -1;
    int end = -1;
    bool operator==(const PreviewLoop&) const = default;
};

struct PreviewRequest {
    std::string url;
    PreviewKind kind = PREVIEW_COMING_SOON;
    PreviewLoop loop;
    CardContent content; // with an id, a preview that fails asks the service for a new address
};

// The service's addresses are good for an hour.
inline constexpr std::uint64_t kPreviewAddressLife = 3'300'000;

// A window whose cards can have a preview played over a control of theirs. One plays in the whole client.
class CPreviewOwner {
public:
    // A click on the picture is a click on that control. Nothing happens when it has its preview already.
    virtual void PreviewDrama(ui::Control* source, const PreviewRequest& request) = 0;
    virtual void StopPreview() = 0;
    // A control also hears that the mouse has left when the preview has come between them.
    virtual void StopPreviewIfLeft() = 0;

protected:
    ~CPreviewOwner() = default;
};
