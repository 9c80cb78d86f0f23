/*
 * Shows a payment channel as an option with its name and a logo that arrives later. Init creates
 * the label, fits the width to it and starts loading; ShowImage then puts the picture into the
 * label and tells the owner.
 */
#include "ZQClient/ui/vip/VipGoodPaymentOptionBox.h"

#include <algorithm>

#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/vip/VipTexts.h"

namespace {

constexpr int kSmallestWidth = 160;
constexpr int kLargestWidth = 640;
constexpr int kAroundName = 40;
constexpr int kLogoSize = 24;

} // namespace

CVipGoodPaymentOptionBox::CVipGoodPaymentOptionBox(pay::PayChannel channel, std::function<void()> on_logo)
    : channel_(std::move(channel)), on_logo_(std::move(on_logo))
{
    SetMouseChildEnabled(false);
    ApplyClass(L"vip_payment");
    SetUTF8ToolTipText(channel_.channelName);
}

void CVipGoodPaymentOptionBox::Init()
{
    ui::OptionBox::Init();
    // The label doubles as the sign that Init has already run.
    if (name_)
        return;
    name_ = new ui::Label;
    Add(name_);
    name_->ApplyClass(L"vip_payment_name");
    name_->SetUTF8Text(channel_.channelName);
    // A name 100 wide would need 140 and gets 160; one 300 wide gets 340.
    SetFixedWidth(std::clamp(GetTextWidth(*name_) + kAroundName, kSmallestWidth, kLargestWidth));
    HandleImage();
}

void CVipGoodPaymentOptionBox::HandleImage()
{
    const std::string suffix = BuildImageThumbnailSuffix("png", kLogoSize, kLogoSize);
    logo_.Load(channel_.logo + suffix, PictureCachePath(channel_.logo, "_24"),
               [this](const std::wstring& path) { ShowImage(path); });
}

void CVipGoodPaymentOptionBox::ShowImage(const std::wstring& path)
{
    logo_path_ = path;
    name_->SetForeStateImage(ui::kNormal, L"file='" + path + L"' dest='0,0,24,24'");
    name_->SetTextPadding({kLogoSize + 8, 0, 0, 0});
    // Called last, so GetLogoPath already returns the new path inside the callback.
    on_logo_();
}
