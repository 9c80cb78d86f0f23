#include "ZQClient/ui/cards/BannerVBox.h"

#include "uikit/render/RenderContext.h"

void BannerVBox::ShowPicture(const std::wstring& path)
{
    if (path == path_)
        return;
    path_ = path;
    asked_size_ = {};
    next_ = nullptr;
    if (path.empty())
        picture_ = nullptr;
    Invalidate();
}

void BannerVBox::PaintBkImage(ui::IRenderContext& context)
{
    const ui::CSize size = item_rect_.GetSize();
    if (!path_.empty() && size != asked_size_) {
        asked_size_ = size;
        next_ = ui::UiResources::GetImage(path_, size.cx, size.cy, ToWeakCallback([this] { Invalidate(); }),
                                          ui::ImageInfo::Effect::GradedBlur);
    }
    if (next_ && next_->IsReady())
        picture_ = std::move(next_);
    if (picture_)
        context.DrawImage(paint_rect_, picture_->GetFrameBitmap(0), picture_->HasAlpha(), item_rect_,
                          {0, 0, picture_->GetWidth(), picture_->GetHeight()});
}
