#pragma once

#include <string>

#include "uikit/core/Geometry.h"

namespace ui {

class Box;

// The shadow that a window draws around its content, in a margin of its own.
class Shadow {
public:
    Shadow() { ResetDefaultShadow(); }

    void ResetDefaultShadow();
    void SetShadowAttached(bool attached) { attached_ = attached; }
    void SetShadowImage(const std::wstring& image);
    void SetShadowCorner(const UiRect& insets, bool scale_by_dpi = true);
    // The margin; nothing without a shadow or while the window is maximised.
    UiRect GetShadowCorner() const { return attached_ ? insets_ : UiRect(); }

    // Puts the window's content into a box that draws the shadow.
    Box* AttachShadow(Box* root);
    void MaximizedOrRestored(bool maximized);

private:
    bool attached_ = false;
    bool default_image_ = true;
    std::wstring image_;
    UiRect insets_;
    UiRect restored_insets_;
    CSize restored_round_;
    bool maximized_ = false;
    Box* shadow_box_ = nullptr; // belongs to the window's control tree
};

} // namespace ui
