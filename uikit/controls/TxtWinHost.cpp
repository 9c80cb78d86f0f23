#include "uikit/controls/TxtWinHost.h"

#include <algorithm>
#include <utility>

#include "platform/window/Window.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/Window.h"
#include "uikit/render/Font.h"

namespace ui {

void CTxtWinHost::SetClientRect(const UiRect& rect)
{
    if (rect == client_rect_)
        return;
    client_rect_ = rect;
    services_->OnTxPropertyBitsChange(TXTBIT_CLIENTRECTCHANGE, TXTBIT_CLIENTRECTCHANGE);
}

UiRect CTxtWinHost::GetControlRect()
{
    UiRect rect = client_rect_;
    const VerAlign align = edit_ ? edit_->GetTextVerAlignType() : VerAlign::Top;
    if (align == VerAlign::Top)
        return rect;
    // The first line of a text that is too high stays in view.
    const int spare = std::max(0, rect.GetHeight() - services_->TxGetNaturalSize(rect.GetWidth()).cy);
    rect.Offset(0, align == VerAlign::Center ? spare / 2 : spare);
    return rect;
}

unsigned CTxtWinHost::TxGetPropertyBits(unsigned mask)
{
    if (!edit_)
        return 0;
    const unsigned bits = (edit_->IsRich() ? TXTBIT_RICHTEXT : 0u) | (edit_->IsMultiLine() ? TXTBIT_MULTILINE : 0u) |
                          (edit_->IsReadOnly() ? TXTBIT_READONLY : 0u) |
                          (edit_->IsPassword() ? TXTBIT_USEPASSWORD : 0u) |
                          (edit_->IsWordWrap() ? TXTBIT_WORDWRAP : 0u) | TXTBIT_HIDESELECTION;
    return bits & mask;
}

CharFormat CTxtWinHost::TxGetCharFormat()
{
    static const Font fallback({}); // before a theme has brought its fonts
    const Font* font = UiResources::GetFontHandle(edit_ ? edit_->GetFont() : std::wstring());
    return {font ? font : &fallback, edit_ ? edit_->GetTextColor() : 0};
}

TextAlign CTxtWinHost::TxGetParaAlign()
{
    return edit_ ? edit_->GetTextAlign() : TextAlign::Left;
}

int CTxtWinHost::TxGetMaxLength()
{
    return edit_ ? edit_->GetLimitText() : 0;
}

std::uint32_t CTxtWinHost::TxGetSelectionColor()
{
    const std::uint32_t color = UiResources::GetTextColor(L"selection"); // see-through: the text keeps its colour
    return color ? color : UiResources::GetDefaultSelectedBkColor();
}

bool CTxtWinHost::TxIsKeyDown(int key)
{
    return platform::IsKeyDown(key);
}

void CTxtWinHost::TxFilterInput(std::wstring& text)
{
    if (!edit_ || !edit_->IsNumberOnly())
        return;
    text = TextUtil::MakePlainString(std::move(text));
    std::erase_if(text, [](wchar_t character) { return character < L'0' || character > L'9'; });
}

// ---- Scroll bars

ScrollBar* CTxtWinHost::GetBar(ScrollAxis axis) const
{
    if (!edit_)
        return nullptr;
    return axis == ScrollAxis::Vertical ? edit_->GetVerticalScrollBar() : edit_->GetHorizontalScrollBar();
}

bool CTxtWinHost::TxHasScrollBar(ScrollAxis axis)
{
    return GetBar(axis) != nullptr;
}

void CTxtWinHost::TxSetScrollRange(ScrollAxis axis, int min, int max)
{
    ScrollBar* bar = GetBar(axis);
    if (!bar)
        return;
    const int view = axis == ScrollAxis::Vertical ? client_rect_.GetHeight() : client_rect_.GetWidth();
    const bool was_valid = bar->IsValid();
    bar->SetScrollRange(std::max(0, max - min - view));
    if (!was_valid && bar->IsValid())
        edit_->SetPos(edit_->GetPos()); // it takes room now
}

void CTxtWinHost::TxSetScrollPos(ScrollAxis axis, int position)
{
    if (ScrollBar* bar = GetBar(axis))
        bar->SetScrollPos(position);
}

void CTxtWinHost::TxEnableScrollBar(ScrollAxis axis, bool enable)
{
    ScrollBar* bar = GetBar(axis);
    if (bar && !enable)
        bar->SetScrollRange(0);
    if (edit_)
        edit_->SetPos(edit_->GetPos());
}

// ---- Window

void CTxtWinHost::TxInvalidateRect()
{
    if (edit_)
        edit_->Invalidate();
}

void CTxtWinHost::TxCreateCaret(int width, int height)
{
    if (edit_)
        edit_->CreateCaret(width, height);
}

void CTxtWinHost::TxSetCaretPos(int x, int y)
{
    if (edit_)
        edit_->SetCaretPos(x, y);
}

void CTxtWinHost::TxSetTimer(unsigned id, unsigned milliseconds)
{
    if (edit_)
        edit_->SetTimer(id, milliseconds);
}

void CTxtWinHost::TxKillTimer(unsigned id)
{
    if (edit_)
        edit_->KillTimer(id);
}

void CTxtWinHost::TxSetCapture(bool capture)
{
    Window* window = edit_ ? edit_->GetWindow() : nullptr;
    if (!window)
        return;
    if (capture)
        window->SetCapture();
    else
        window->ReleaseCapture();
}

void CTxtWinHost::TxNotify()
{
    if (edit_)
        edit_->OnTxTextChanged();
}

} // namespace ui
