#pragma once

#include <algorithm>
#include <cstddef>

#include "uikit/core/Geometry.h"

// How cards fill the width of a page: the wider it is, the more of them stand side by side.
//
//     constexpr CardColumns kColumns[] = {{1776, 8}, {1456, 7}, {1136, 6}, {0, 5}};
//     const int columns = CountColumns(kColumns, width);
//     const ui::CSize card = FitCard(width - kAround, columns, kGap, kPosterRatio);
struct CardColumns {
    int from_width = 0;
    int columns = 0;
};

// The widest step comes first; the last one takes every width.
template <std::size_t Count>
constexpr int CountColumns(const CardColumns (&steps)[Count], int width)
{
    for (const CardColumns& step : steps)
        if (width >= step.from_width)
            return step.columns;
    return steps[Count - 1].columns;
}

inline constexpr double kPosterRatio = 1.5864; // height of a poster card over its width

// The card's size when so many share the room, each with a gap beside it; nothing when there is no room.
constexpr ui::CSize FitCard(int room, int columns, int gap, double ratio)
{
    const int width = (room - columns * gap) / columns;
    if (width <= 0)
        return {};
    return {width, static_cast<int>(static_cast<float>(width) * static_cast<float>(ratio))};
}

struct PageGrid {
    int columns = 0;
    ui::CSize card;
};

// The landscape cards in a module of the personal centre. A narrow one is higher than the ratio says: what stands under
// its cover needs as much room as in a wide one.
constexpr PageGrid FitModuleGrid(int module_width, double ratio, int under_cover)
{
    constexpr CardColumns kColumns[] = {{1776, 7}, {1456, 6}, {1136, 5}, {0, 4}};
    constexpr int kAroundCards = 32;
    constexpr int kGap = 16;
    constexpr double kCoverRatio = 0.5644;
    const int columns = CountColumns(kColumns, module_width);
    ui::CSize card = FitCard(module_width - kAroundCards, columns, kGap, ratio);
    if (card.cx > 0)
        card.cy = std::max(card.cy, static_cast<int>(card.cx * kCoverRatio) + under_cover);
    return {columns, card};
}

// The rows of a channel page, and the grey shapes that stand for them while it loads.
constexpr PageGrid FitChannelGrid(int main_window_width)
{
    constexpr CardColumns kColumns[] = {{1920, 8}, {1600, 7}, {1280, 6}, {0, 5}};
    constexpr int kAroundCards = 152;
    constexpr int kGap = 16;
    const int columns = CountColumns(kColumns, main_window_width);
    return {columns, FitCard(main_window_width - kAroundCards, columns, kGap, kPosterRatio)};
}
