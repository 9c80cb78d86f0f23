#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "platform/window/Types.h"
#include "uikit/core/Geometry.h"

// The seam between an edit and the engine that keeps, lays out and changes its text. Each side can be tested against a
// stand-in for the other. Positions are characters, a paragraph ends with one "\r", and places are client coordinates
// of the window.
namespace ui {

constexpr int kCaretWidth = 2; // which text leaves free at its line's right end

class Font;
class IRenderContext;

// How a piece of text looks. What is not given is as the edit has it.
struct CharFormat {
    const Font* font = nullptr;
    std::uint32_t color = 0; // ARGB

    bool operator==(const CharFormat&) const = default;
};

struct TextRange {
    int start = 0;
    int end = 0;

    bool IsEmpty() const { return start == end; }
    bool operator==(const TextRange&) const = default;
};

enum class TextAlign { Left = 1, Right = 2, Center = 3 };
enum class ScrollAxis { Horizontal = 0, Vertical = 1 };
enum class ScrollStep { PageBack, PageOn, Start, End };

// What an edit is like, and what OnTxPropertyBitsChange speaks of.
enum TextProperty : unsigned {
    TXTBIT_RICHTEXT = 0x1,
    TXTBIT_MULTILINE = 0x2,
    TXTBIT_READONLY = 0x4,
    TXTBIT_USEPASSWORD = 0x10,
    TXTBIT_HIDESELECTION = 0x20, // while the edit is without the focus
    TXTBIT_WORDWRAP = 0x400,
    TXTBIT_CLIENTRECTCHANGE = 0x2000,
    TXTBIT_MAXLENGTHCHANGE = 0x8000,
    TXTBIT_CHARFORMATCHANGE = 0x20000,
};

// What the engine asks and tells the edit. Calls may come back into the engine, and TxNotify may even end the edit.
class ITextHost {
public:
    virtual ~ITextHost() = default;

    virtual unsigned TxGetPropertyBits(unsigned mask) = 0;
    virtual CharFormat TxGetCharFormat() = 0; // complete
    virtual TextAlign TxGetParaAlign() = 0;
    virtual int TxGetMaxLength() = 0;
    virtual wchar_t TxGetPasswordChar() = 0;
    virtual std::uint32_t TxGetSelectionColor() = 0;
    virtual UiRect TxGetClientRect() = 0;
    virtual bool TxHasScrollBar(ScrollAxis axis) = 0;
    virtual bool TxIsKeyDown(int key) = 0;
    // Takes out of a typed or pasted text what the edit does not accept.
    virtual void TxFilterInput(std::wstring& text) = 0;

    virtual void TxSetScrollRange(ScrollAxis axis, int min, int max) = 0; // of the whole text
    virtual void TxSetScrollPos(ScrollAxis axis, int position) = 0;
    virtual void TxEnableScrollBar(ScrollAxis axis, bool enable) = 0;
    virtual void TxInvalidateRect() = 0;
    virtual void TxCreateCaret(int width, int height) = 0;
    virtual void TxSetCaretPos(int x, int y) = 0;
    virtual void TxSetTimer(unsigned id, unsigned milliseconds) = 0;
    virtual void TxKillTimer(unsigned id) = 0;
    virtual void TxSetCapture(bool capture) = 0;
    virtual void TxNotify() = 0; // the text has changed
};

// The engine: text, selection, undo, keys, mouse and drawing of one edit.
class ITextServices {
public:
    virtual ~ITextServices() = default;

    // Keys, characters, mouse, focus and timers, as a window gets them.
    virtual LRESULT TxSendMessage(UINT message, WPARAM wParam, LPARAM lParam) = 0;

    virtual std::wstring GetText() const = 0;
    virtual int GetTextLength() const = 0;
    virtual void LoadText(const std::wstring& text) = 0; // the first one; nobody is told
    virtual TextRange GetSelection() const = 0;
    virtual int GetCaret() const = 0; // at one end of it
    // An end of -1 is the text's; a start of -1 drops the selection, with the caret at its end.
    virtual void SetSelection(int start, int end) = 0;
    virtual std::wstring GetSelectedText() const = 0;
    // As the program does it, also in a read-only edit and beyond the greatest length. One TxNotify, also when the new
    // text is the old one, and none when both are empty. Returns where the new text lies, which looks like the
    // text before it when there is no format.
    virtual TextRange ReplaceSelection(const std::wstring& text, bool can_undo, const CharFormat* format = nullptr) = 0;
    // Without a selection: of what is typed next.
    virtual void SetSelectionFormat(const CharFormat& format) = 0;
    virtual int CharFromPos(CPoint point) = 0;

    virtual void ScrollTo(ScrollAxis axis, int position) = 0;
    virtual void Scroll(ScrollAxis axis, ScrollStep step) = 0;

    virtual void TxDraw(IRenderContext& context, const UiRect& bounds, const UiRect& update) = 0;
    // The text's size in lines of that width; 0 or less: as long as they are. Changes nothing.
    virtual CSize TxGetNaturalSize(int width) = 0;
    virtual void OnTxPropertyBitsChange(unsigned mask, unsigned bits) = 0;
};

std::unique_ptr<ITextServices> CreateTextServices(ITextHost& host);

} // namespace ui
