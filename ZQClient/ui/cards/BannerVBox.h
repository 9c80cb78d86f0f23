#pragma once

#include <map>
#include <memory>

#include "uikit/controls/Box.h"
#include "uikit/render/Image.h"

// The ground of the carousel: a picture as large as the box that becomes soft towards its lower edge. The old one stays
// until the next is ready. The pictures are kept while the box is seen, because they come round again.
class BannerVBox : public ui::VBox {
public:
    std::wstring GetType() const override { return L"BannerVBox"; }

    void ShowPicture(const std::wstring& path); // empty: none
    const std::wstring& GetPicture() const { return path_; }
    void ClearItems(); // forgets all pictures

    void PaintBkImage(ui::IRenderContext& context) override;
    void SetInternVisible(bool value) override;

private:
    std::wstring path_;
    std::shared_ptr<ui::ImageInfo> shown_;
    std::map<std::wstring, std::shared_ptr<ui::ImageInfo>> pictures_; // of one size
    ui::CSize size_;
};
