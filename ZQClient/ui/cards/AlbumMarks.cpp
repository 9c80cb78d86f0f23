/*
 * Draws the marks that cards share: the rank strip and the corner badge. For the strip, Show picks
 * the look and keeps the full words, and FitText then shortens what is displayed to a given width,
 * so Show has to run first. ShowCornerLabel is independent and rebuilds its label on each call.
 */
#include "ZQClient/ui/cards/AlbumMarks.h"

#include <algorithm>
#include <string_view>

#include "uikit/render/RenderContext.h"
#include "utility/String.h"

namespace {

struct RankLook {
    const wchar_t* color;
    const wchar_t* icon;
};
// Indexed by rankType, so the order of the rows is part of their meaning.
constexpr RankLook kRankLooks[] = {
    {L"0x1AFF4370", L"player/ic_heat_12.png"},
    {L"0x1AEDAA6C", L"player/ic_list_12.png"},
    {L"0x1A71B0FA", L"player/ic_comment_12.png"},
    {L"0x1CFFB119", L"player/ic_score_12.png"},
};

constexpr int kRankIconWidth = 24; // with the room around it

// One between words, not between digits.
std::size_t FindLastComma(const std::wstring& text)
{
    // The furthest match of the three kinds wins. The first two include a space, so "1,234" isn't
    // split.
    std::size_t last = std::wstring::npos;
    for (const std::wstring_view comma : {L", ", L"، ", L"，"})
        if (const std::size_t at = text.rfind(comma);
            at != std::wstring::npos && (last == std::wstring::npos || at > last))
            last = at;
    return last;
}

} // namespace

void CRankStrip::Show(const channel::RankInfoStruct& rank)
{
    // Bounds the index into the table; a type of -1 or 4 hides the strip.
    const bool known = rank.rankType >= 0 && rank.rankType < static_cast<int>(std::size(kRankLooks));
    strip->SetVisible(known);
    if (known) {
        strip->SetBkColor(kRankLooks[rank.rankType].color);
        icon->SetBkImage(kRankLooks[rank.rankType].icon);
    }
    words = utility::string::s2ws(rank.rankDesc);
    text->SetText(words);
}

void CRankStrip::FitText(int max_width)
{
    const auto measure = [this](const std::wstring& shown) {
        return text->GetRenderContext().MeasureText(shown, text->GetFont(), ui::DT_SINGLELINE).GetWidth() +
               kRankIconWidth;
    };
    // Starts from the full words each time, so a wider card gets back what a narrow one lost. "Top
    // 3, Drama, Asia" shrinks to "Top 3, Drama" and then to "Top 3"; with no comma left, the
    // label's width limits the text.
    std::wstring shown = words;
    for (std::size_t comma; measure(shown) > max_width && (comma = FindLastComma(shown)) != std::wstring::npos;)
        shown.resize(comma);
    text->SetText(shown);
    const int width = std::min(measure(shown), max_width);
    text->SetFixedWidth(width - kRankIconWidth);
    strip->SetFixedWidth(width);
}

void ShowCornerLabel(ui::Box& corner, const channel::CornerInfoMap& badges, const std::wstring& font)
{
    // Comes before the test for badges, so that a reused card doesn't keep the badge of its last
    // album.
    corner.RemoveAll();
    if (badges.empty())
        return;
    auto* label = new ui::Label;
    label->SetAttribute(L"align", L"right,vcenter");
    label->SetText(utility::string::s2ws(badges.begin()->second.name));
    label->SetFixedWidth(ui::kAuto);
    label->SetMaxWidth(ui::kStretch);
    label->SetBkColor(L"#FFFF4370");
    label->SetBorderRound({8, 8});
    label->SetTextPadding({4, 0, 4, 1});
    label->SetFont(font);
    label->SetStateTextColor(ui::kNormal, L"white");
    label->SetMouseEnabled(false);
    corner.Add(label);
}
