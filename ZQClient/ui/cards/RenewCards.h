#pragma once

#include <algorithm>
#include <type_traits>
#include <vector>

#include "uikit/controls/Box.h"

// Brings the cards of a box in line with a list of records. What shows a record already stays the same card, so that
// its poster, the mouse and the focus stay with it.
//
//     const auto shows = [](const CAlbumBox& card, const auto& album) { return card.GetAlbum().id == album.id; };
//     const auto fill = [](CAlbumBox& card, const auto& album) { card.SetAlbumData(album); };
//     if (RenewCards<CAlbumBox>(*row, albums, shows, [] { return new CAlbumBox; }, fill))
//         HoldClicks(GetHWND());
//
// True when another card stands now where one stood, or `fill` says so of what is in a card.
template <class Card, class Records, class Shows, class Make, class Fill>
bool RenewCards(ui::Box& box, Records&& records, Shows shows, Make make, Fill fill)
{
    const std::vector<ui::Control*> before = box.GetItems();
    bool has_moved = false;
    std::size_t index = 0;
    for (const auto& record : records) {
        std::size_t found = index;
        while (found < box.GetItems().size() && !shows(static_cast<const Card&>(*box.GetItemAt(found)), record))
            ++found;
        if (found == box.GetItems().size())
            box.AddAt(make(), index);
        else if (found != index)
            box.SetItemIndex(box.GetItemAt(found), index);
        auto& card = static_cast<Card&>(*box.GetItemAt(index++));
        if constexpr (std::is_void_v<decltype(fill(card, record))>)
            fill(card, record);
        else
            has_moved = fill(card, record) || has_moved;
    }
    while (box.GetItems().size() > index)
        box.RemoveAt(index);
    return has_moved || std::ranges::mismatch(before, box.GetItems()).in1 != before.end();
}
