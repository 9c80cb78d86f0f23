#pragma once

#include <deque>
#include <string>

#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/frame/browse/CardGrid.h"
#include "ZQClient/frame/browse/ListPlace.h"
#include "ZQClient/frame/browse/PageWindow.h"
#include "platform/nbase/WeakCallback.h"

namespace ui {
class Control;
class ListBox;
} // namespace ui
class CBannerBox;
class CHCacheCardBox;
class CRowPool;

// What stands in the list of an ordinary channel: a banner, perhaps, and titled rows of cards, or a word in their
// place.
//
//     rows.Fill(page, 0, window_size); // what the window shows is there at once, the rest follows row by row
//     rows.FitWindow(new_size);
//     ... // show the list
//     rows.ReturnToPlace(); // the title that stood at the top is there again
class CChannelRows {
public:
    static constexpr int kCaptionHeight = 64; // of the main window; a banner lies under it

    CChannelRows(ui::ListBox& list, CRowPool& pool, channel::ChannelNavigatorStruct channel = {});

    // For a window of that size whose list is scrolled so far. False when there is nothing that this version can show.
    bool Fill(const channel::ChannelPageStruct& page, int scrolled, ui::CSize window);
    void ShowInstead(ui::Control* word); // why there are no rows
    bool HasRows() const;
    void Clear();
    // An empty row at the end, for a section of that type; none for an unknown type or without cards.
    CHCacheCardBox* Add(const std::string& type, const channel::HomeSectionStruct& section);

    void FitWindow(ui::CSize window);
    void ReturnToPlace();
    // Fetches the posters of the rows that have been scrolled into view, down to so many pixels below the list's top.
    void LoadPosters(int first_screen, int height);

    ui::ListBox& GetList() const { return list_; }
    CBannerBox* GetBanner() const;

    CRefreshMark refresh_mark;

private:
    CBannerBox* AddBanner(const channel::HomeSectionStruct& section, ui::CSize window);
    int AddRow(const channel::HomeSectionStruct& section); // its height
    void AddRowsBelow();
    bool SizeCards(int window_width); // false when it has no room for them

    ui::ListBox& list_;
    CRowPool& pool_;
    const channel::ChannelNavigatorStruct channel_; // as usage events name it
    PageGrid grid_;
    CListPlace place_;
    std::deque<channel::HomeSectionStruct> rows_below_; // what the window shows
    nbase::WeakCallbackFlag next_row_;
};
