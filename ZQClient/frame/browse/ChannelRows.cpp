#include "ZQClient/frame/browse/ChannelRows.h"

#include <glog/logging.h>

#include <algorithm>
#include <chrono>
#include <iterator>

#include "ZQClient/frame/browse/RowPool.h"
#include "ZQClient/ui/cards/BannerBox.h"
#include "ZQClient/ui/cards/EmptyPageBox.h"
#include "ZQClient/ui/cards/HCacheBlockCardBox.h"
#include "ZQClient/ui/cards/HCacheSubscribeCardBox.h"
#include "platform/nbase/WorkerThreads.h"
#include "uikit/controls/ListBox.h"
#include "utility/String.h"

using namespace std::chrono_literals;

using channel::HomeSectionStruct;
using utility::string::ws2s;

namespace {

constexpr char kHomePage[] = "首页"; // in usage events

constexpr int kRowMargin = 144; // the navigation bar
constexpr int kBannerMargin = 120;
constexpr int kBannerGap = 12;
constexpr auto kBetweenRows = 30ms; // time to draw what is seen

// Which row shows a section, by the section's type. Others are left out.
constexpr struct {
    const char* section_type;
    CHCacheCardBox* (*take)(CRowPool& pool);
} kRows[] = {
    {"SINGLE_ALBUM", [](CRowPool& pool) -> CHCacheCardBox* { return pool.Take<CHCacheCardBox>(); }},
    {"MOVIE_RESERVE", [](CRowPool& pool) -> CHCacheCardBox* { return pool.Take<CHCacheSubscribeCardBox>(); }},
    {"BLOCK_GROUP", [](CRowPool& pool) -> CHCacheCardBox* { return pool.Take<CHCacheBlockCardBox>(); }},
};

} // namespace

CChannelRows::CChannelRows(ui::ListBox& list, CRowPool& pool, channel::ChannelNavigatorStruct channel)
    : list_(list), pool_(pool), channel_(std::move(channel))
{
}

CBannerBox* CChannelRows::GetBanner() const
{
    return dynamic_cast<CBannerBox*>(list_.GetItemAt(0));
}

bool CChannelRows::HasRows() const
{
    return list_.GetCount() > 0 && !dynamic_cast<CEmptyPageBox*>(list_.GetItemAt(0));
}

// ---- Filling

void CChannelRows::Clear()
{
    next_row_.Cancel();
    rows_below_.clear();
    pool_.TakeBack(list_);
}

void CChannelRows::ShowInstead(ui::Control* word)
{
    Clear();
    word->SetMargin({kRowMargin, 0, 0, 0});
    list_.Add(word);
}

bool CChannelRows::Fill(const channel::ChannelPageStruct& page, int scrolled, ui::CSize window)
{
    const CBannerBox* before = GetBanner();
    const std::uint64_t shown = before ? before->GetAlbum() : 0;
    Clear();
    SizeCards(window.cx);
    if (page.recommendItems.empty())
        return false;
    const HomeSectionStruct& first = page.recommendItems.front();
    if (first.homeSectionType == "BANNER" && !first.recommendContentVOList.empty())
        AddBanner(first, window)->ShowAlbum(shown); // the viewer may be about to click it
    int missing = scrolled + window.cy;
    for (const HomeSectionStruct& section : page.recommendItems) {
        if (missing > 0)
            missing -= AddRow(section);
        else
            rows_below_.push_back(section);
    }
    AddRowsBelow();
    return list_.GetCount() > 0;
}

CBannerBox* CChannelRows::AddBanner(const HomeSectionStruct& section, ui::CSize window)
{
    auto* banner = pool_.Take<CBannerBox>();
    list_.Add(banner);
    banner->SetSourcePage(kHomePage);
    banner->SetSourceChannel(ws2s(channel_.cnName));
    banner->SetSourceChannelPrefix(channel_.idText);
    banner->SetMargin({kBannerMargin, 0, 0, 0});
    channel::BannerListStruct items{.title = section.homeSectionName};
    for (const channel::AlbumStruct& album : section.recommendContentVOList)
        items.items.push_back(channel::MakeBannerItem(album));
    banner->SetBannerData(items);
    banner->AdjustToScreen(window.cx, window.cy);
    banner->StartTurning();

    auto* gap = new ui::Control;
    gap->SetFixedHeight(kBannerGap);
    list_.Add(gap);
    return banner;
}

CHCacheCardBox* CChannelRows::Add(const std::string& type, const HomeSectionStruct& section)
{
    const auto* kind = std::ranges::find_if(kRows, [&](const auto& row) { return type == row.section_type; });
    if (kind == std::end(kRows))
        return nullptr;
    if (section.recommendContentVOList.empty()) {
        LOG(INFO) << "CChannelRows::Add card data of card" << ws2s(section.homeSectionName) << "is null.";
        return nullptr;
    }
    CHCacheCardBox* row = kind->take(pool_);
    list_.Add(row);
    return row;
}

int CChannelRows::AddRow(const HomeSectionStruct& section)
{
    CHCacheCardBox* row = Add(section.homeSectionType, section);
    if (!row)
        return 0;
    row->SetAttribute(L"padding", L"0,0,24,0");
    row->SetMargin({kRowMargin, 0, 0, 0});
    row->SetSourcePage(kHomePage);
    row->SetSourceChannel(ws2s(channel_.cnName));
    row->SetSourceChannelPrefix(channel_.idText);
    row->SetSourceSection(ws2s(section.cnName));
    row->SetSourceSectionPrefix(std::to_string(section.homeSectionId));
    row->SetCardData(section);
    row->LayoutCards(grid_.card, grid_.columns);
    return row->GetFixedHeight();
}

void CChannelRows::AddRowsBelow()
{
    if (rows_below_.empty())
        return;
    const auto add_one = [this] {
        AddRow(rows_below_.front());
        rows_below_.pop_front();
        AddRowsBelow();
    };
    nbase::PostDelayedTaskToThread(uthread::UI, next_row_.ToWeakCallback(add_one), kBetweenRows);
}

// ---- Size and place

bool CChannelRows::SizeCards(int window_width)
{
    const PageGrid grid = FitChannelGrid(window_width);
    if (grid.card.cx > 0)
        grid_ = grid;
    return grid.card.cx > 0;
}

void CChannelRows::FitWindow(ui::CSize window)
{
    place_.Remember(list_, kCaptionHeight - list_.GetPos().top);
    if (!SizeCards(window.cx))
        return;
    for (ui::Control* item : list_.GetItems()) {
        if (auto* banner = dynamic_cast<CBannerBox*>(item))
            banner->AdjustToScreen(window.cx, window.cy);
        else if (auto* row = dynamic_cast<CHCacheCardBox*>(item))
            row->LayoutCards(grid_.card, grid_.columns);
    }
}

void CChannelRows::ReturnToPlace()
{
    place_.Restore(list_);
}

void CChannelRows::LoadPosters(int first_screen, int height)
{
    const int offset = list_.GetScrollPos().cy;
    for (ui::Control* item : list_.GetItems()) {
        const int top = item->GetPos().top;
        if (top - offset >= height)
            return;
        auto* row = dynamic_cast<CHCacheCardBox*>(item);
        if (row && top >= first_screen)
            row->LoadVisibleImages();
        else if (row) // was reported when it was drawn first
            row->LoadShownPosters();
    }
}
