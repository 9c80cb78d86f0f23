/*
 * Fills the two rows of choices and works out which boxes are in view and whether the end buttons
 * show. The goods row scrolls by whole boxes, while the payment row hides every box that is not on
 * the current page. A selected box is remembered first and then reported through the owner's
 * callback. The payment row shows nothing after Fill until FilterPaymentsByScene has matched the
 * channels to an item.
 */
#include "ZQClient/frame/vip/VipChoiceRows.h"

#include <algorithm>

#include "ZQClient/ui/vip/VipGoodOptionBox.h"
#include "ZQClient/ui/vip/VipGoodPaymentOptionBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/core/Window.h"

namespace {

constexpr int kGoodsInView = 5;
constexpr int kPaymentPageWidth = 640;

} // namespace

// ---- Goods

bool CVipGoodsRow::Attach(ui::Box* skin, std::function<void()> on_select)
{
    if (!FindParts(skin,
                   {{L"goods_list", list_}, {L"goods_list_left_span", left_}, {L"goods_list_right_span", right_}}))
        return false;
    on_select_ = std::move(on_select);
    WhenClicked(*left_, [this] { ScrollTo(first_ - 1); });
    WhenClicked(*right_, [this] { ScrollTo(first_ + 1); });
    return true;
}

// Leaves nothing selected and doesn't set the scroll position or the end buttons; that happens
// with the next selection.
void CVipGoodsRow::Fill(const std::vector<CVipShop::Item>& items)
{
    selected_ = -1;
    boxes_.clear();
    list_->RemoveAll();
    for (const CVipShop::Item& item : items) {
        // Taken before the box is added, so it is the box's place in the list, in boxes_ and in
        // items alike.
        const int index = list_->GetCount();
        auto* box = boxes_.emplace_back(new CVipGoodOptionBox(item.goods, item.offer));
        list_->Add(box);
        box->SetGroup(L"vip_goods");
        When(*box, ui::EventType::Select, [this, index] { OnGoodsSelected(index); });
    }
}

void CVipGoodsRow::Select(int index)
{
    boxes_.at(index)->Selected(true, true);
}

void CVipGoodsRow::ShowSelected()
{
    // Chosen goods at index 3 make 2 the first in view, so they stand second. For index 0 the -1
    // is clamped to 0.
    ScrollTo(selected_ - 1);
}

void CVipGoodsRow::ShowOffer(int index, int offer)
{
    boxes_.at(index)->SetGoodsData(offer);
}

void CVipGoodsRow::OnGoodsSelected(int index)
{
    selected_ = index;
    ShowSelected();
    on_select_();
}

void CVipGoodsRow::ScrollTo(int first)
{
    const int step = CVipGoodOptionBox::kWidth + list_->GetLayout()->GetChildMargin();
    int in_view = kGoodsInView;
    // The last box needs no gap after it, so one margin is added before dividing. With boxes of
    // 100 and gaps of 10, a width of 430 holds 440 / 110 = 4.
    if (list_->GetWidth() > 0) // it has been laid out, maybe on a narrow screen
        in_view = std::min(in_view, (list_->GetWidth() + list_->GetLayout()->GetChildMargin()) / step);
    // The furthest first box that still fills the view: 8 goods with 5 in view give 3, and a
    // request for 5 ends there.
    const int last = std::max(list_->GetCount() - in_view, 0);
    first_ = std::clamp(first, 0, last);
    left_->SetVisible(first_ > 0);
    right_->SetVisible(first_ < last);
    if (last == 0)
        return;
    list_->GetWindow()->Paint(); // a row that was just filled does not know yet how far it can go
    list_->SetScrollPosX(first_ * step);
}

// ---- Ways to pay

bool CVipPaymentRow::Attach(ui::Box* skin, std::function<void()> on_change)
{
    if (!FindParts(skin,
                   {{L"payment_box", list_}, {L"payment_list_left_span", left_}, {L"payment_list_right_span", right_}}))
        return false;
    on_change_ = std::move(on_change);
    WhenClicked(*left_, [this] { ShowPaymentPage(page_ - 1); });
    WhenClicked(*right_, [this] { ShowPaymentPage(page_ + 1); });
    return true;
}

void CVipPaymentRow::Fill(const std::vector<pay::PayChannel>& channels, const std::string& chosen_code)
{
    selected_ = nullptr;
    boxes_.clear();
    usable_.clear();
    pages_.clear();
    list_->RemoveAll();
    for (const pay::PayChannel& channel : channels) {
        auto* box = boxes_.emplace_back(new CVipGoodPaymentOptionBox(channel, on_change_));
        list_->Add(box);
        box->SetGroup(L"vip_payment");
        When(*box, ui::EventType::Select, [this, box] {
            selected_ = box;
            on_change_();
        });
        // Only remembers the box; FilterPaymentsByScene marks it as selected once it is known to
        // fit the goods.
        if (!chosen_code.empty() && channel.channelCode == chosen_code)
            selected_ = box;
    }
    ShowPaymentPage(0);
}

// usable_, widths and pages_ run in parallel, one entry for each box that fits. If the old choice
// is not among them, chosen stays 0 and the first usable box takes over.
void CVipPaymentRow::FilterPaymentsByScene(const CVipShop::Item& item)
{
    usable_.clear();
    std::vector<int> widths;
    std::size_t chosen = 0;
    for (CVipGoodPaymentOptionBox* box : boxes_) {
        if (!item.CanBePaidBy(box->GetChannel()))
            continue;
        if (box == selected_)
            chosen = usable_.size();
        usable_.push_back(box);
        widths.push_back(box->GetFixedWidth());
    }
    // Before the first layout the width is 0, so the full page width stands in. A wider list still
    // gets no wider pages.
    const int room = list_->GetWidth() > 0 ? list_->GetWidth() : kPaymentPageWidth;
    pages_ = PaginatePayments(widths, std::min(room, kPaymentPageWidth));
    selected_ = usable_.empty() ? nullptr : usable_[chosen];
    if (selected_)
        selected_->Selected(true);
    ShowPaymentPage(selected_ ? pages_[chosen] : 0);
}

void CVipPaymentRow::ShowPaymentPage(int page)
{
    // The last usable box is taken to be on the last page. With pages_ of 0, 0, 1, page 1 shows
    // only the third box and hides the right button.
    const int last = pages_.empty() ? 0 : pages_.back();
    page_ = std::clamp(page, 0, last);
    for (CVipGoodPaymentOptionBox* box : boxes_) {
        const auto found = std::ranges::find(usable_, box);
        box->SetVisible(found != usable_.end() && pages_[found - usable_.begin()] == page_);
    }
    left_->SetVisible(page_ > 0);
    right_->SetVisible(page_ < last);
}
