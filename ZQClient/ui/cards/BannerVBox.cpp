/*
 * Paints a blurred picture, chosen by its path, over the box. ShowPicture only notes the path;
 * PaintBkImage requests the image at the current size and is run again through Invalidate when it
 * has loaded.
 */
#include "ZQClient/ui/cards/BannerVBox.h"

#include <algorithm>

#include "uikit/render/RenderContext.h"

void BannerVBox::ShowPicture(const std::wstring& path)
{
    if (path == path_)
        return;
    path_ = path;
    if (path.empty())
        shown_ = nullptr;
    Invalidate();
}

void BannerVBox::ClearItems()
{
    pictures_.clear();
    ShowPicture({});
}

void BannerVBox::SetInternVisible(bool value)
{
    VBox::SetInternVisible(value);
    if (value)
        return;
    // path_ stays, so the next painting requests the picture again.
    pictures_.clear();
    shown_ = nullptr;
}

void BannerVBox::PaintBkImage(ui::IRenderContext& context)
{
    ui::UiRect whole = item_rect_; // of a lower box the picture lacks its top
    // The picture keeps two to one and is aligned to the bottom: a box 1000 wide and 400 high gets
    // one 500 high that begins 100 above it.
    whole.top = std::min(whole.top, whole.bottom - whole.GetWidth() / 2);
    if (size_ != whole.GetSize()) {
        size_ = whole.GetSize();
        pictures_.clear();
    }
    if (!path_.empty()) {
        std::shared_ptr<ui::ImageInfo>& picture = pictures_[path_];
        if (!picture)
            picture = ui::UiResources::GetImage(path_, size_.cx, size_.cy, ToWeakCallback([this] { Invalidate(); }),
                                                ui::ImageInfo::Effect::GradedBlur);
        if (picture && picture->IsReady())
            shown_ = picture;
    }
    if (shown_)
        context.DrawImage(paint_rect_, shown_->GetFrameBitmap(0), shown_->HasAlpha(), whole,
                          {0, 0, shown_->GetWidth(), shown_->GetHeight()});
}
