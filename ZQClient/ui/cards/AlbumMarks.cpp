#include "ZQClient/ui/cards/AlbumMarks.h"

#include <algorithm>

#include "uikit/render/RenderContext.h"
#include "utility/String.h"

namespace {

struct RankLook {
    const wchar_t* color;
    const wchar_t* icon;
};
constexpr RankLook kRankLooks[] = {
    {L"0x1AFF4370", L"player/ic_heat_12.png"},
    {L"0x1AEDAA6C", L"player/ic_list_12.png"},
    {L"0x1A71B0FA", L"player/ic_comment_12.png"},
    {L"0x1CFFB119", L"player/ic_score_12.png"},
};

constexpr int kRankIconWidth = 24; // with the room around it

} // namespace

void CRankStrip::Show(const channel::RankInfoStruct& rank)
{
    const bool known = rank.rankType >= 0 && rank.rankType < static_cast<int>(std::size(kRankLooks));
    strip->SetVisible(known);
    if (known) {
        strip->SetBkColor(kRankLooks[rank.rankType].color);
        icon->SetBkImage(kRankLooks[rank.rankType].icon);
    }
    text->SetText(utility::string::s2ws(rank.rankDesc));
}

void CRankStrip::FitText(int max_width)
{
    const ui::UiRect needed = text->GetRenderContext().MeasureText(text->GetText(), text->GetFont(), ui::DT_SINGLELINE);
    const int width = std::min(needed.GetWidth() + kRankIconWidth, max_width);
    text->SetFixedWidth(width - kRankIconWidth);
    strip->SetFixedWidth(width);
}

void ShowCornerLabel(ui::Box& corner, const channel::CornerInfoMap& badges, const std::wstring& font)
{
    corner.RemoveAll();
    if (badges.empty())
        return;
    auto* label = new ui::Label;
    label->SetAttribute(L"align", L"right,vcenter");
    label->SetText(utility::string::s2ws(badges.begin()->second.name));
    label->SetFixedWidth(ui::kAuto);
    label->SetBkColor(L"#FFFF4370");
    label->SetBorderRound({8, 8});
    label->SetTextPadding({4, 0, 4, 1});
    label->SetFont(font);
    label->SetStateTextColor(ui::kNormal, L"white");
    label->SetMouseEnabled(false);
    corner.Add(label);
}
