#pragma once

#include <vector>

#include "ZQClient/data/channel/ComingSoonStruct.h"
#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "ZQClient/frame/browse/PageWindow.h"
#include "ZQClient/frame/preview/PreviewDramaBase.h"
#include "uikit/controls/Label.h"
#include "uikit/controls/ListBox.h"

// The titles that are not out yet, one wide card under the other. It plays their trailers.
class CComingSoonPageWindow : public CPageWindow, public CPreviewDramaBase {
public:
    explicit CComingSoonPageWindow(const channel::ChannelNavigatorStruct& channel);

    bool IsEmpty() const override { return !list_ || list_->GetCount() == 0 || empty_box_->IsVisible(); }
    void Reload(bool show_toast, bool announce_newest) override;

    // Where the list must stand to show the same when its cards change their width.
    static int KeepScrollPosition(int position, int old_width, int new_width);

    std::wstring GetWindowClassName() const override { return L"ZQClientMainComingSoonPageWindow"; }
    std::wstring GetSkinFile() const override { return L"ComingSoonPageUI.xml"; }

protected:
    void InitWindow() override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

private:
    void RequestComingSoon(CPageLoad::Answer answer) const;
    void OnComingSoonResponse(const std::string& answer);
    void FillList(const std::vector<channel::ComingSoonStruct>& records);
    void SetItemWidth(int window_width);

    const channel::ChannelNavigatorStruct channel_;
    CPageLoad load_;
    int item_width_ = 0;

    ui::ListBox* list_ = nullptr; // none when the layout lacks anything
    ui::Box* loading_box_ = nullptr;
    ui::Box* empty_box_ = nullptr;
    ui::Control* empty_picture_ = nullptr;
    ui::Label* empty_tip_ = nullptr;
};
