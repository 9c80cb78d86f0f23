#pragma once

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

inline constexpr CardColumns kModuleColumns[] = {{1776, 7}, {1456, 6}, {1136, 5}, {0, 4}}; // of the personal centre

// The card's size when so many share the room, each with a gap beside it; nothing when there is no room.
constexpr ui::CSize FitCard(int room, int columns, int gap, double ratio)
{
    const int width = (room - columns * gap) / columns;
    if (width <= 0)
        return {};
    return {width, static_cast<int>(static_cast<float>(width) * static_cast<float>(ratio))};
}

// The rows of a channel page, and the grey shapes that stand for them while it loads.
struct ChannelGrid {
    int columns = 0;
    ui::CSize card;
};

constexpr ChannelGrid FitChannelGrid(int main_window_width)
{
    constexpr CardColumns kColumns[] = {{1920, 8}, {1600, 7}, {1280, 6}, {0, 5}};
    constexpr int kAroundCards = 152;
    constexpr int kGap = 16;
    const int columns = CountColumns(kColumns, main_window_width);
    return {columns, FitCard(main_window_width - kAroundCards, columns, kGap, kPosterRatio)};
}
