#pragma once

#include <memory>

#include "uikit/controls/Box.h"
#include "uikit/render/Image.h"

// The ground of the carousel: a picture as large as the box that becomes soft towards its lower edge. The old one stays
// until the next is ready.
class BannerVBox : public ui::VBox {
public:
    std::wstring GetType() const override { return L"BannerVBox"; }

    void ShowPicture(const std::wstring& path); // empty: none
    void PaintBkImage(ui::IRenderContext& context) override;

private:
    std::wstring path_;
    ui::CSize asked_size_;
    std::shared_ptr<ui::ImageInfo> picture_;
    std::shared_ptr<ui::ImageInfo> next_;
};
