#pragma once

#include <algorithm>

#include "platform/window/Types.h"

// Points, sizes and rectangles in whole pixels.
namespace ui {

struct CPoint {
    int x = 0;
    int y = 0;

    constexpr CPoint() = default;
    constexpr CPoint(int x, int y) : x(x), y(y) {}
    constexpr CPoint(POINT point) : x(point.x), y(point.y) {}
    constexpr operator POINT() const { return {x, y}; }

    constexpr void Offset(int dx, int dy)
    {
        x += dx;
        y += dy;
    }
    constexpr void Offset(CPoint by) { Offset(by.x, by.y); }

    constexpr bool operator==(const CPoint&) const = default;
};

constexpr CPoint operator+(CPoint a, CPoint b)
{
    return {a.x + b.x, a.y + b.y};
}
constexpr CPoint operator-(CPoint a, CPoint b)
{
    return {a.x - b.x, a.y - b.y};
}

struct CSize {
    int cx = 0;
    int cy = 0;

    constexpr CSize() = default;
    constexpr CSize(int cx, int cy) : cx(cx), cy(cy) {}
    constexpr CSize(SIZE size) : cx(size.cx), cy(size.cy) {}
    constexpr operator SIZE() const { return {cx, cy}; }

    constexpr bool operator==(const CSize&) const = default;
};

// Right and bottom lie just outside. The same type holds insets: a width for each side.
struct UiRect {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;

    constexpr UiRect() = default;
    constexpr UiRect(int left, int top, int right, int bottom) : left(left), top(top), right(right), bottom(bottom) {}
    constexpr UiRect(CPoint corner, CSize size)
        : left(corner.x), top(corner.y), right(corner.x + size.cx), bottom(corner.y + size.cy)
    {
    }
    constexpr UiRect(const RECT& rect) : left(rect.left), top(rect.top), right(rect.right), bottom(rect.bottom) {}
    constexpr operator RECT() const { return {left, top, right, bottom}; }

    constexpr bool operator==(const UiRect&) const = default;

    constexpr int GetWidth() const { return right - left; }
    constexpr int GetHeight() const { return bottom - top; }
    constexpr CSize GetSize() const { return {GetWidth(), GetHeight()}; }
    constexpr CPoint GetTopLeft() const { return {left, top}; }
    constexpr CPoint GetCenter() const { return {(left + right) / 2, (top + bottom) / 2}; }
    constexpr bool IsEmpty() const { return right <= left || bottom <= top; }

    constexpr bool Contains(CPoint point) const
    {
        return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
    }
    constexpr bool Contains(const UiRect& other) const
    {
        return other.left >= left && other.right <= right && other.top >= top && other.bottom <= bottom;
    }

    // Where something of this size begins that lies in here, and as near to centred on the point as that allows. What
    // does not fit begins at the left and top.
    constexpr CPoint PlaceInside(CSize size, CPoint center) const
    {
        return {std::max(std::min(center.x - size.cx / 2, right - size.cx), left),
                std::max(std::min(center.y - size.cy / 2, bottom - size.cy), top)};
    }

    constexpr void Offset(int dx, int dy)
    {
        left += dx;
        right += dx;
        top += dy;
        bottom += dy;
    }
    constexpr void Offset(CPoint by) { Offset(by.x, by.y); }

    // Each side moves outwards, or inwards, by its own inset.
    constexpr void Inflate(const UiRect& insets)
    {
        left -= insets.left;
        top -= insets.top;
        right += insets.right;
        bottom += insets.bottom;
    }
    constexpr void Inflate(int x, int y) { Inflate({x, y, x, y}); }
    constexpr void Deflate(const UiRect& insets)
    {
        left += insets.left;
        top += insets.top;
        right -= insets.right;
        bottom -= insets.bottom;
    }
    constexpr void Deflate(int x, int y) { Deflate({x, y, x, y}); }

    // What both cover; all zero and false when that is nothing.
    constexpr bool Intersect(const UiRect& other)
    {
        left = std::max(left, other.left);
        top = std::max(top, other.top);
        right = std::min(right, other.right);
        bottom = std::min(bottom, other.bottom);
        if (!IsEmpty())
            return true;
        *this = {};
        return false;
    }
    // The smallest rectangle around both; an empty one does not count.
    constexpr void Union(const UiRect& other)
    {
        if (other.IsEmpty())
            return;
        if (IsEmpty()) {
            *this = other;
            return;
        }
        left = std::min(left, other.left);
        top = std::min(top, other.top);
        right = std::max(right, other.right);
        bottom = std::max(bottom, other.bottom);
    }
};

constexpr UiRect Intersection(UiRect a, const UiRect& b)
{
    a.Intersect(b);
    return a;
}

constexpr UiRect Union(UiRect a, const UiRect& b)
{
    a.Union(b);
    return a;
}

} // namespace ui
