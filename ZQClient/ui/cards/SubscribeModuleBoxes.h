#pragma once

#include "ZQClient/data/channel/SubscribeStruct.h"
#include "ZQClient/ui/cards/ModuleAlbumBox.h"
#include "ZQClient/ui/cards/SubscribeButtons.h"

// A reminder of a title that is not out yet. Taken back, it stays where it is and can be asked for again.
class CNotLaunchedSubscribeModuleBox : public CModuleAlbumBox {
public:
    static constexpr int kUnderCover = 97; // with its button

    bool CustomInit() override;
    void SetItemSize(ui::CSize size) override;
    void ShowScore(bool /*show*/, int position) override { CModuleAlbumBox::ShowScore(false, position); }
    void SetSubscribeAlbumData(const channel::SubscribeAlbumStruct& reminder, bool is_subscribed);

private:
    CardContent content_;
    CSubscribeButtons buttons_;
};

// A reminder of a title that is out.
class CLaunchedSubscribeAlbumBox : public CTickAlbumBox {
public:
    bool CustomInit() override { return BuildCard(L"ctx/LaunchedSubscribeModuleAlbumUI.xml"); }
    void SetSubScribeAlbumData(const channel::SubscribeAlbumStruct& reminder);

private:
    bool Play() override;

    channel::SubscribeAlbumStruct reminder_;
};
