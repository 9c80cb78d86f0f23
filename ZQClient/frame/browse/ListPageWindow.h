#pragma once

#include <string>

#include "ZQClient/frame/browse/CardGrid.h"
#include "ZQClient/frame/browse/ListPlace.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "ZQClient/frame/browse/PageViews.h"
#include "ZQClient/frame/browse/PageWindow.h"
#include "uikit/controls/ListBox.h"

class CCustomBaseBox;

// What the rankings, the categories and the following page share: a list that scrolls ("client"), the views for when it
// has nothing, and the way in which it is loaded.
class CListPageWindow : public CPageWindow {
public:
    CListPageWindow() = default; // of no channel
    explicit CListPageWindow(const channel::ChannelNavigatorStruct& item);

    bool HasFailed() const { return views_.GetShown() == CPageViews::Failed; }
    bool IsEmpty() const override { return !has_content_; }
    void Reload(bool show_toast, bool announce_newest) final;

protected:
    static constexpr CardColumns kPosterColumns[] = {{1776, 8}, {1456, 7}, {1136, 6}, {0, 5}};

    virtual bool InitPage() = 0; // finds its own controls
    virtual void Refresh(bool show_toast, bool announce_newest) = 0;
    virtual void ArrangeCards(int width) = 0;
    virtual void OnScroll() {} // also when the wheel turns at the end of the list

    // What the page shows stays while this runs, and also when it fails. `show` ends with ShowContent, or loads on. The
    // viewer stays at the same place, unless the news were asked for.
    void Load(std::function<void(CPageLoad::Answer)> ask, CPageLoad::Show show, bool show_toast = false,
              bool announce_newest = false);
    void ShowContent(bool has_content); // or the empty view
    void ForgetContent();               // and what was asked for
    // What comes below. When it does not, a strip over the page says so, and asks again by another OnScroll.
    void LoadMore(std::function<void(CPageLoad::Answer)> ask, CPageLoad::Show show);
    bool IsNearEnd(int pixels) const;

    static void EmboldenWhenSelected(ui::Option& tab);
    void SetChannelOf(CCustomBaseBox& box) const;
    void ReportPageView(const std::string& section) const;

    const int channel_id_ = 0;
    const std::string page_name_; // in usage events
    ui::ListBox* client_ = nullptr;

private:
    void InitWindow() final;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) final;
    LRESULT OnMouseWheel(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) final;
    // While there is something else to look at.
    void ShowFailureStrip(const CPageLoad& load, std::function<void()> try_again);
    void HideFailureStrip();

    bool is_complete_ = false;
    bool has_content_ = false;
    CPageViews views_;
    CListPlace place_;
    CPageLoad load_;
    CPageLoad more_;
};
