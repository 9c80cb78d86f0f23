#include "uikit/core/Shadow.h"

#include "uikit/controls/Box.h"
#include "uikit/core/DpiScaler.h"

namespace ui {

namespace {

constexpr int kInset = 14;
constexpr int kContentRound = 3; // corners that follow the built-in shadow

// The window's root when it has a shadow.
class ShadowBox : public Box {
public:
    // A change inside the content leaves the shadow as it is, but the shadow shows in the content's round corners.
    void Paint(IRenderContext& context, const UiRect& update) override
    {
        const CSize round = GetCount() > 0 ? GetItemAt(0)->GetBorderRound() : CSize();
        UiRect within_width = GetPaddingPos();
        UiRect within_height = within_width;
        within_width.Deflate(round.cx / 2, 0);
        within_height.Deflate(0, round.cy / 2);
        if (!within_width.Contains(update) && !within_height.Contains(update))
            Box::Paint(context, update);
    }
};

int WithInsets(int size, int first, int second)
{
    return size > 0 ? size + first + second : size;
}

} // namespace

void Shadow::ResetDefaultShadow()
{
    default_image_ = true;
    image_ = L"file='public/bk/bk_shadow.png' corner='30,30,30,30'";
    SetShadowCorner({kInset, kInset, kInset, kInset});
}

void Shadow::SetShadowImage(const std::wstring& image)
{
    image_ = image;
    default_image_ = false;
}

void Shadow::SetShadowCorner(const UiRect& insets, bool scale_by_dpi)
{
    insets_ = insets;
    if (scale_by_dpi)
        DpiScaler::Instance()->ScaleRect(insets_);
    restored_insets_ = insets_;
}

Box* Shadow::AttachShadow(Box* root)
{
    if (!attached_)
        return root;
    shadow_box_ = new ShadowBox;
    shadow_box_->GetLayout()->SetPadding(insets_, false);
    shadow_box_->SetFixedWidth(WithInsets(root->GetFixedWidth(), insets_.left, insets_.right), true, false);
    shadow_box_->SetFixedHeight(WithInsets(root->GetFixedHeight(), insets_.top, insets_.bottom), false);
    if (default_image_)
        root->SetBorderRound({kContentRound, kContentRound});
    shadow_box_->Add(root);
    shadow_box_->SetBkImage(image_);
    return shadow_box_;
}

void Shadow::MaximizedOrRestored(bool maximized)
{
    if (!attached_ || !shadow_box_)
        return;
    insets_ = maximized ? UiRect() : restored_insets_;
    shadow_box_->GetLayout()->SetPadding(insets_, false);

    // A window that fills the screen has no round corners.
    Control* content = shadow_box_->GetItemAt(0);
    if (!content || maximized == maximized_)
        return;
    maximized_ = maximized;
    if (maximized)
        restored_round_ = content->GetBorderRound();
    content->SetBorderRound(maximized ? CSize() : restored_round_);
}

} // namespace ui
