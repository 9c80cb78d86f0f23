#pragma once

#include <functional>

#include "uikit/controls/ListBox.h"

namespace ui {

// Gives a virtual list its data: it makes the few controls that are shown, and fills each with one row of data.
class VirtualDataProvider {
public:
    virtual ~VirtualDataProvider() = default;

    virtual Control* CreateElement() = 0; // belongs to the box from then on
    virtual void FillElement(Control* control, unsigned index) = 0;
    virtual int GetElementCount() = 0;

    // What the box wants to hear: that there are more or fewer data, and that some of them changed.
    void RegNotifys(std::function<void()> count_changed, std::function<void(int, int)> data_changed)
    {
        count_changed_ = std::move(count_changed);
        data_changed_ = std::move(data_changed);
    }

protected:
    void EmitCountChanged() const
    {
        if (count_changed_)
            count_changed_();
    }
    void EmitDataChanged(int first, int last) const
    {
        if (data_changed_)
            data_changed_(first, last);
    }

private:
    std::function<void()> count_changed_;
    std::function<void(int, int)> data_changed_;
};

// A list that shows any number of data with a few elements: what leaves the view on one side comes in on the other with
// new content, and only then is it filled. Data n is always shown by the same element, n modulo their number.
class VirtualBox : public ListBox {
public:
    using ListBox::ListBox;

    VirtualDataProvider* GetDataProvider() const { return provider_; }
    virtual void SetDataProvider(VirtualDataProvider* provider); // not owned
    void OnDataChanged(int first, int last);

    void SetPos(UiRect rect) override;
    void SetScrollPos(CSize position) override;
    void HandleMessage(EventArgs& event) override;
    void RemoveAll() override;

protected:
    int GetDataCount() const { return provider_ ? std::max(provider_->GetElementCount(), 0) : 0; }
    // Makes and removes elements until there are so many; gives how many were made.
    int SetElementCount(int count);
    void PlaceElements();
    void FillAgain() { std::fill(shown_.begin(), shown_.end(), -1); }

    virtual bool IsVertical() const { return true; }
    virtual void Rebuild() = 0; // the number of elements may have to change
    // The first data index that is placed, its rectangle in content coordinates, and the size of all data.
    virtual int GetFirstIndex() const = 0;
    virtual UiRect GetElementRect(int index) const = 0;
    virtual CSize GetContentSize(CSize room) const = 0;
    CSize CalcRequiredSize(UiRect content) override;

    // Up and Down, for derived boxes.
    virtual void OnKeyDown(wchar_t /*key*/) {}
    virtual void OnKeyUp(wchar_t /*key*/) {}

private:
    VirtualDataProvider* provider_ = nullptr;
    std::vector<int> shown_; // the data index in each element; -1: none
};

} // namespace ui
