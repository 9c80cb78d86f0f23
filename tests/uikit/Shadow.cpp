/*
 * Checks the margin that Shadow wraps around a window's content, and that maximising takes margin
 * and round corners away until the window is restored. AttachShadow returns the content itself
 * until the shadow is attached.
 */
#include "uikit/core/Shadow.h"

#include <doctest/doctest.h>

#include <memory>

#include "uikit/controls/Box.h"

using namespace ui;

TEST_CASE("A shadow puts a margin around the content, which goes while the window is maximised")
{
    Shadow shadow;
    auto* content = new VBox;
    content->SetFixedWidth(400);
    content->SetFixedHeight(300);
    content->SetBorderRound({24, 24});
    CHECK(shadow.AttachShadow(content) == content);
    CHECK(shadow.GetShadowCorner() == UiRect());

    shadow.SetShadowAttached(true);
    shadow.SetShadowImage(L"other.svg");
    const std::unique_ptr<Box> root(shadow.AttachShadow(content));
    // The margin of 14 counts on both sides: 400 + 28.
    CHECK(root->GetFixedWidth() == 428);
    CHECK(root->GetFixedHeight() == 328);
    CHECK(root->GetLayout()->GetPadding() == UiRect(14, 14, 14, 14));

    shadow.MaximizedOrRestored(true);
    // A second call must not overwrite the remembered radius with zero.
    shadow.MaximizedOrRestored(true);
    CHECK(shadow.GetShadowCorner() == UiRect());
    CHECK(root->GetLayout()->GetPadding() == UiRect());
    CHECK(content->GetBorderRound() == CSize());

    shadow.MaximizedOrRestored(false);
    CHECK(shadow.GetShadowCorner() == UiRect(14, 14, 14, 14));
    CHECK(content->GetBorderRound() == CSize(24, 24));
}
