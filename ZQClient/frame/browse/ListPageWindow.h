#pragma once

#include <memory>
#include <string>

#include "ZQClient/frame/browse/CardGrid.h"
#include "ZQClient/frame/browse/ListPlace.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "ZQClient/frame/browse/PageViews.h"
#include "ZQClient/frame/browse/PageWindow.h"
#include "ZQClient/frame/browse/PagedList.h"
#include "uikit/controls/ListBox.h"

class CCustomBaseBox;

// What the pages of one long list share: that list ("client"), its grey shapes and the other views for when it has
// nothing, and the way in which it is loaded.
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
    virtual ui::Control* AddEmptyRow(ui::Box& list) = 0; // for the grey shapes, arranged like the others
    virtual void OnScroll() {}
    virtual void LoadNextPage() {} // if there is one, and the end of the list is near

    // What the page shows stays while this runs, and also when it fails. `show` ends with ShowContent, or loads on. The
    // viewer stays at the same place, unless the news were asked for.
    void Load(std::function<void(CPageLoad::Answer)> ask, CPageLoad::Show show, bool show_toast = false,
              bool announce_newest = false);
    // The same for a list that comes in pages: as many as it takes for the viewer to stay at the same place. `ask` gets
    // those that came, and how many entries are missing; `add` puts what was read to them.
    template <class Pages, class Ask, class Read, class Add, class Show>
    void LoadPages(const Pages& before, Ask ask, Read read, Add add, Show show, bool show_toast, bool announce_newest);
    void ShowContent(bool has_content); // or the empty view
    void ForgetContent();               // and what was asked for
    // What comes below. When it does not, a strip over the page says so, and asks again by LoadNextPage.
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

template <class Pages, class Ask, class Read, class Add, class Show>
void CListPageWindow::LoadPages(const Pages& before, Ask ask, Read read, Add add, Show show, bool show_toast,
                                bool announce_newest)
{
    const auto pages = std::make_shared<Pages>();
    const auto count_missing = [=, this, &before] {
        return announce_newest ? 0 : pages->CountMissing(before.entries.size(), *client_);
    };
    const auto add_page = [=, this](const auto& page) {
        add(*pages, page);
        count_missing() > 0 ? load_.AskOn() : show(std::move(*pages));
    };
    Load([=](CPageLoad::Answer answer) { ask(*pages, count_missing(), std::move(answer)); },
         WhatIsReadBy(read, add_page), show_toast, announce_newest);
}
