/*
 * Shows the chosen entry of a list and opens that list in a window of its own. The combo owns the
 * list all the time; an open ComboWindow borrows it as a child of its root box and gives it back
 * before it goes. Activate creates the window, a choice comes back through OnListSelect, loss of
 * focus closes the window, and OnDropDownGone clears drop_down_ at the end. Combo and window hold
 * plain pointers to each other, so whichever goes first has to clear the other's.
 */
#include "uikit/controls/Combo.h"

#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/Window.h"
#include "uikit/render/RenderContext.h"

namespace ui {

// The window of an open list. The combo keeps the list and takes it back when the window closes.
class ComboWindow : public Window {
public:
    void Open(Combo* combo);
    // The combo is going, or the list is to be shown no longer.
    void LetListGo();
    void CloseSoon();
    void ForgetCombo()
    {
        // The list has to leave first, while combo_ still leads to it; after that, late messages
        // find combo_ null and leave the dead combo alone.
        LetListGo();
        combo_ = nullptr;
        CloseSoon();
    }

    std::wstring GetWindowClassName() const override { return L"ComboWnd"; }

protected:
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    void OnFinalMessage(HWND window) override;

private:
    UiRect GetPlace() const;
    void BuildContent();

    Combo* combo_ = nullptr;
    // Set by the first CloseSoon, so that WM_CLOSE is posted once and a further loss of focus on
    // the way out is ignored.
    bool leaving_ = false;
};

// Below the combo, or above it where there is no room.
UiRect ComboWindow::GetPlace() const
{
    const UiRect combo = combo_->GetPosWithScrollOffset();
    const int width = combo_->drop_size_.cx > 0 ? combo_->drop_size_.cx : combo.GetWidth();
    const UiRect padding = combo_->list_->GetLayout()->GetPadding();
    int height = padding.top + padding.bottom;
    for (Control* item : combo_->list_->GetItems())
        if (item->IsVisible())
            height += item->EstimateSize({width, combo_->drop_size_.cy}).cy;
    // Padding of 1 and 1 with five items of 30 makes 152; a drop_size_.cy of 100 cuts that to 100.
    height = std::min(height, combo_->drop_size_.cy);

    const HWND owner = combo_->GetWindow()->GetHWND();
    const CPoint corner = platform::ClientToScreen(owner, combo.GetTopLeft());
    UiRect place({corner.x, corner.y + combo.GetHeight() + 1}, {width, height});
    // A combo at 200 that is 30 high puts a list of 152 from 231 to 383; if the work area ends at
    // 300, the list starts at 48 instead.
    if (combo_->popup_top_ || place.bottom > platform::MonitorFromWindow(owner).work_area.bottom)
        place = UiRect({corner.x, corner.y - height}, {width, height});
    return place;
}

void ComboWindow::Open(Combo* combo)
{
    // GetPlace reads the combo, and WM_CREATE arrives before Create returns and needs it in
    // BuildContent, so combo_ is set first.
    combo_ = combo;
    const HWND owner = combo->GetWindow()->GetHWND();
    if (!Create(owner, {}, WS_POPUP, WS_EX_TOOLWINDOW, true, GetPlace()))
        return;
    platform::ShowWindow(GetHWND(), SW_SHOW);
    platform::SendMessage(platform::GetTopLevel(owner), WM_NCACTIVATE, 1, 0); // it keeps its active look
}

void ComboWindow::BuildContent()
{
    auto* root = new Box();
    // The list belongs to the combo's unique_ptr; with this on, taking it out of the root would
    // destroy it as well.
    root->SetAutoDestroyChild(false);
    root->Add(combo_->list_.get());
    SetResourcePath(combo_->GetWindow()->GetResourcePath());
    SetShadowAttached(false);
    AttachRoot(root);
    SetRenderTransparent(true);
}

void ComboWindow::LetListGo()
{
    if (combo_ && GetRoot())
        GetRoot()->Remove(combo_->list_.get());
}

void ComboWindow::CloseSoon()
{
    // Posted, not sent, so that the handler now running can finish before the window goes.
    if (!std::exchange(leaving_, true))
        PostMessage(WM_CLOSE);
}

LRESULT ComboWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // SetFocus and UpdateSelection can run handlers that end this window; the flag tells whether
    // the base may still be called.
    const nbase::WeakFlag alive = GetWeakFlag();
    if (message == WM_CREATE) {
        InitNativeWindow(GetHWND());
        BuildContent();
        return 0;
    }
    if (message == WM_CLOSE && combo_) {
        LetListGo();
        combo_->SetFocus();
    } else if (message == WM_KILLFOCUS && combo_ && !leaving_ && reinterpret_cast<HWND>(wParam) != GetHWND()) {
        CloseSoon();
        combo_->UpdateSelection(combo_->list_->GetCurSel());
    }
    return alive.expired() ? 0 : Window::HandleMessage(message, wParam, lParam);
}

void ComboWindow::OnFinalMessage(HWND window)
{
    // A window destroyed without WM_CLOSE still has the list here, and it must leave before the
    // root is gone. This needs combo_, which is cleared only afterwards.
    LetListGo();
    if (Combo* combo = std::exchange(combo_, nullptr))
        combo->OnDropDownGone();
    Window::OnFinalMessage(window);
    DeleteThis();
}

// ---- The combo

Combo::Combo() : list_(std::make_unique<ListBox>(std::make_unique<VLayout>()))
{
    mouse_enabled_ = true;
    list_->GetLayout()->SetPadding({1, 1, 1, 1});
    list_->SetBkColor(L"white");
    list_->SetBorderColor(L"gray");
    list_->SetBorderSize({1, 1, 1, 1});
    list_->EnableScrollBar(true, false);
    list_->AttachEvent(EventType::Select, [this](EventArgs*) { return OnListSelect(); });
}

Combo::~Combo()
{
    if (drop_down_)
        drop_down_->ForgetCombo();
}

UIAControlProvider* Combo::GetUIAProvider()
{
    return MakeUIAProvider<UIAComboBoxProvider>();
}

void Combo::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using C = Combo;
    using V = const std::wstring;
    static const AttributeTable<Combo> table = {
        {L"dropbox", [](C& c, V& v) { c.list_->ApplyAttributeList(v); }},
        {L"vscrollbar", [](C&, V&) {}}, // the list always has one
        {L"dropboxsize",
         [](C& c, V& v) {
             // SetDropBoxSize takes pixels that are already scaled, so a width of 200 becomes 300
             // here at 150 percent. SetTextPadding scales by itself and gets the raw values.
             CSize size = ToSize(v);
             DpiScaler::Instance()->ScaleSize(size);
             c.SetDropBoxSize(size);
         }},
        {L"popuptop", [](C& c, V& v) { c.popup_top_ = ToBool(v); }},
        {L"textpadding", [](C& c, V& v) { c.SetTextPadding(ToRect(v)); }},
    };
    if (!ApplyAttribute(table, *this, name, value))
        Box::SetAttribute(name, value);
}

void Combo::SetTextPadding(UiRect padding)
{
    DpiScaler::Instance()->ScaleRect(padding);
    ChangeLook(text_padding_, IsMirror() ? MirrorSides(padding) : padding);
}

bool Combo::Add(Control* control)
{
    list_->Add(control);
    if (control)
        control->SetReceivePointerMsg(true);
    // The list may have moved its selection to another index, so current_ is read again.
    current_ = list_->GetCurSel();
    return true;
}

bool Combo::Remove(Control* control)
{
    const bool removed = list_->Remove(control);
    current_ = list_->GetCurSel();
    return removed;
}

bool Combo::RemoveAt(std::size_t index)
{
    return Remove(list_->GetItemAt(index));
}

void Combo::RemoveAll()
{
    list_->RemoveAll();
    current_ = -1;
    Invalidate();
}

std::wstring Combo::GetText() const
{
    const Control* item = current_ < 0 ? nullptr : list_->GetItemAt(current_);
    if (auto* box = dynamic_cast<const LabelBox*>(item))
        return box->GetText();
    auto* label = dynamic_cast<const Label*>(item);
    return label ? label->GetText() : std::wstring();
}

bool Combo::SelectItem(int index, bool trigger)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    // UpdateSelection may run a handler that destroys the combo, so the flag is asked before
    // current_ is used.
    if (!list_->SelectItem(index, false, false) || !UpdateSelection(index) || alive.expired())
        return false;
    if (trigger)
        NotifySelect(current_, -1);
    return true;
}

bool Combo::UpdateSelection(int index)
{
    if (index < 0 || index >= list_->GetCount())
        return false;
    const int old_index = std::exchange(current_, index);
    if (list_->GetCurSel() != index)
        list_->SelectItem(index, false, false);
    Invalidate();
    if (uia_provider_)
        uia_provider_->RaiseValueChanged();
    NotifySelect(index, old_index);
    return true;
}

// Closed, the combo changes silently.
void Combo::NotifySelect(int index, int old_index)
{
    if (drop_down_)
        drop_down_->SendNotify(this, EventType::Select, static_cast<WPARAM>(index), old_index);
}

bool Combo::OnListSelect()
{
    // This closes the list as a loss of focus does, but only after the handlers of the current
    // selection have returned.
    if (drop_down_)
        drop_down_->PostMessage(WM_KILLFOCUS);
    const int old_index = std::exchange(current_, list_->GetCurSel());
    // PaintText may paint this very item in the closed combo, where a hot or pushed look left from
    // the click would remain.
    if (Control* item = list_->GetItemAt(static_cast<std::size_t>(current_)))
        item->SetState(kNormal);
    NotifySelect(current_, old_index);
    return true;
}

void Combo::Activate()
{
    // drop_down_ stays set until the window is gone, so no second one opens while the first is
    // closing.
    if (!IsActivatable() || drop_down_ || !window_)
        return;
    drop_down_ = new ComboWindow();
    drop_down_->Open(this);
    if (!drop_down_->GetHWND()) {
        drop_down_ = nullptr; // deletes itself
        return;
    }
    drop_down_->AttachWindowClose(ToWeakCallback([this](EventArgs* event) {
        // A copy of the handlers, so that the list being run survives if one of them destroys the
        // combo.
        const CEventSource handlers = OnEvent(EventType::WindowClose);
        return handlers(event);
    }));
    Invalidate();
    drop_down_->SendNotify(this, EventType::Click);
}

void Combo::Deactivate()
{
    if (!IsActivatable() || !drop_down_)
        return;
    drop_down_->Close(1);
    Invalidate();
}

bool Combo::IsActivated() const
{
    return drop_down_ && !drop_down_->IsClosing();
}

void Combo::OnDropDownGone()
{
    drop_down_ = nullptr;
    PrivateSetState(kNormal);
    Invalidate();
}

void Combo::PaintText(IRenderContext& context)
{
    Control* item = current_ < 0 ? nullptr : list_->GetItemAt(current_);
    if (!item)
        return;
    auto* entry = dynamic_cast<ListContainerElement*>(item);
    if (!entry) {
        // The item's position belongs to the list; it is changed for this one painting and put
        // back, or the open list would show the item in the wrong place.
        const UiRect place = item->GetPos();
        item->SetPos(item_rect_);
        item->AlphaPaint(context, paint_rect_);
        item->SetPos(place);
        return;
    }
    UiRect rect = item_rect_;
    // A padding of all zeros counts as not set and gives way to the entry's own.
    rect.Deflate(text_padding_ == UiRect() ? entry->GetTextPadding() : text_padding_);
    const std::wstring text = entry->GetText();
    if (!text.empty())
        context.DrawText(rect, text, GetColor(entry->GetStateTextColor(kNormal)), entry->GetFont(),
                         entry->GetChildFont(kNormal), DT_VCENTER | DT_SINGLELINE | DT_END_ELLIPSIS);
}

} // namespace ui
