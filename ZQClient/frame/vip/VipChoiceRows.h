#pragma once

#include <functional>
#include <vector>

#include "ZQClient/frame/vip/VipShop.h"
#include "uikit/controls/ScrollableBox.h"

class CVipGoodOptionBox;
class CVipGoodPaymentOptionBox;

// The two rows of the purchase window, each with a button at either end for what does not fit.

// The goods; the chosen ones move to the second place.
class CVipGoodsRow {
public:
    bool Attach(ui::Box* skin, std::function<void()> on_select);
    void Fill(const std::vector<CVipShop::Item>& items);
    void Select(int index);
    void ShowSelected();
    void ShowOffer(int index, int offer);
    int GetSelected() const { return selected_; } // -1: none

private:
    void OnGoodsSelected(int index);
    void ScrollTo(int first);

    ui::ScrollableBox* list_ = nullptr;
    ui::Control* left_ = nullptr;
    ui::Control* right_ = nullptr;
    std::function<void()> on_select_;
    std::vector<CVipGoodOptionBox*> boxes_;
    int selected_ = -1;
    int first_ = 0; // in view
};

// The ways to pay for the chosen goods, page by page.
class CVipPaymentRow {
public:
    bool Attach(ui::Box* skin, std::function<void()> on_change); // of the choice, or of its logo
    void Fill(const std::vector<pay::PayChannel>& channels, const std::string& chosen_code);
    // The choice stays where it fits these goods; else the first that does is chosen.
    void FilterPaymentsByScene(const CVipShop::Item& item);
    const CVipGoodPaymentOptionBox* GetSelected() const { return selected_; }

private:
    void ShowPaymentPage(int page);

    ui::ScrollableBox* list_ = nullptr;
    ui::Control* left_ = nullptr;
    ui::Control* right_ = nullptr;
    std::function<void()> on_change_;
    std::vector<CVipGoodPaymentOptionBox*> boxes_;
    std::vector<CVipGoodPaymentOptionBox*> usable_;
    std::vector<int> pages_; // of the usable ones
    int page_ = 0;
    CVipGoodPaymentOptionBox* selected_ = nullptr;
};
