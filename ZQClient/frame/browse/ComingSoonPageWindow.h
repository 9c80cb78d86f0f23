#pragma once

#include <vector>

#include "ZQClient/data/channel/ComingSoonStruct.h"
#include "ZQClient/frame/browse/ListPageWindow.h"
#include "ZQClient/frame/preview/PreviewDramaBase.h"

class CComingChannelSubscribeAlbumBox;

// The titles that are not out yet, one wide card under the other. It plays their trailers.
class CComingSoonPageWindow : public CListPageWindow, public CPreviewDramaBase {
public:
    explicit CComingSoonPageWindow(const channel::ChannelNavigatorStruct& item);

    std::wstring GetWindowClassName() const override { return L"ZQClientMainComingSoonPageWindow"; }
    std::wstring GetSkinFile() const override { return L"ComingSoonPageUI.xml"; }

protected:
    bool InitPage() override;
    void Refresh(bool show_toast, bool announce_newest) override;
    void ArrangeCards(int page_width) override;
    ui::Control* AddEmptyRow(ui::Box& list) override;
    void OnScroll() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void OnComingSoonResponse(const std::vector<channel::ComingSoonStruct>& records);
    CComingChannelSubscribeAlbumBox* AddCard(ui::Box& list) const;
    void FillList(const std::vector<channel::ComingSoonStruct>& records);

    const std::wstring title_;
    int item_width_ = 0;
};
