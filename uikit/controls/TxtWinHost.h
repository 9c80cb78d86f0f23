#pragma once

#include "uikit/controls/TextServices.h"

namespace ui {

class RichEdit;

// Lends an edit's place, look, scroll bars, caret and timers to the engine of its text. It outlives the edit when that
// is destroyed by a handler of its own change; nothing is answered or done any more then.
class CTxtWinHost : public ITextHost {
public:
    explicit CTxtWinHost(RichEdit& edit) : edit_(&edit), services_(CreateTextServices(*this)) {}
    void Detach() { edit_ = nullptr; }

    ITextServices& GetTextServices() { return *services_; }
    // The room of the text, and the same moved down to where the text stands in it.
    const UiRect& GetClientRect() const { return client_rect_; }
    void SetClientRect(const UiRect& rect);
    UiRect GetControlRect();

    unsigned TxGetPropertyBits(unsigned mask) override;
    CharFormat TxGetCharFormat() override;
    TextAlign TxGetParaAlign() override;
    int TxGetMaxLength() override;
    wchar_t TxGetPasswordChar() override { return L'\u2022'; }
    std::uint32_t TxGetSelectionColor() override;
    UiRect TxGetClientRect() override { return GetControlRect(); }
    bool TxHasScrollBar(ScrollAxis axis) override;
    bool TxIsKeyDown(int key) override;
    void TxFilterInput(std::wstring& text) override;
    void TxSetScrollRange(ScrollAxis axis, int min, int max) override;
    void TxSetScrollPos(ScrollAxis axis, int position) override;
    void TxEnableScrollBar(ScrollAxis axis, bool enable) override;
    void TxInvalidateRect() override;
    void TxCreateCaret(int width, int height) override;
    void TxSetCaretPos(int x, int y) override;
    void TxSetTimer(unsigned id, unsigned milliseconds) override;
    void TxKillTimer(unsigned id) override;
    void TxSetCapture(bool capture) override;
    void TxNotify() override;

private:
    class ScrollBar* GetBar(ScrollAxis axis) const;

    RichEdit* edit_;
    UiRect client_rect_;
    std::unique_ptr<ITextServices> services_;
};

} // namespace ui
