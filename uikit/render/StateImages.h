#pragma once

#include <map>
#include <string>

#include "uikit/render/Image.h"

namespace ui {

class Control;
class IRenderContext;

// States of a control: 0 normal, 1 hot, 2 pushed, 3 disabled. A state without an image or colour of its own shows
// another's: pushed hot's, hot and disabled normal's. While a control fades its hover, normal and hot are mixed.
constexpr int kStateCount = 4;

// The images of one kind.
class StateImages {
public:
    void SetControl(Control* control) { control_ = control; }
    void SetNoMirror(bool no_mirror) { no_mirror_ = no_mirror; }

    Image& operator[](int state) { return images_[state]; }
    bool HasHotImage() const { return HasImage(1); }
    bool HasImage() const;
    Image* GetEstimateImage();
    // modify: an image string laid over the image's own for this draw.
    bool PaintStateImage(IRenderContext& render, int state, const std::wstring& modify = {});
    void ClearCache();

private:
    bool HasImage(int state) const;
    bool PaintHoverFade(IRenderContext& render, const std::wstring& modify);
    bool Draw(IRenderContext& render, int state, const std::wstring& modify, int fade);

    Control* control_ = nullptr;
    std::map<int, Image> images_;
    bool no_mirror_ = false;
};

// All state images of a control.
class StateImageKinds {
public:
    enum Kind {
        kBackground,
        kForeground,
        kSelectedBackground,
        kSelectedForeground,
        kKindCount,
    };

    void SetControl(Control* control);
    void SetImage(int kind, int state, const std::wstring& image_string);
    std::wstring GetImagePath(int kind, int state);
    bool HasHotImage() const;
    bool HasImage(int kind) const;
    bool PaintStateImage(int kind, IRenderContext& render, int state, const std::wstring& modify = {});
    Image* GetEstimateImage(int kind);
    void ClearCache();

    StateImages& operator[](int kind) { return kinds_[kind]; }

private:
    std::map<int, StateImages> kinds_;
};

// The names of one kind of colour.
class StateColors {
public:
    void SetControl(Control* control) { control_ = control; }

    std::wstring& operator[](int state) { return colors_[state]; }
    bool HasHotColor() const { return HasColor(1); }
    bool HasColor() const;
    void PaintStateColor(IRenderContext& render, const UiRect& rect, int state) const;

private:
    bool HasColor(int state) const { return !colors_[state].empty(); }
    void Fill(IRenderContext& render, const UiRect& rect, int state, std::uint8_t alpha) const;

    Control* control_ = nullptr;
    std::wstring colors_[kStateCount];
};

// What a label's text is painted with.
class TextStateColors {
public:
    StateColors text_colors;

    const std::wstring& GetColor2(int state) const { return looks_[state].color2; }
    void SetColor2(int state, const std::wstring& color) { looks_[state].color2 = color; }
    double GetColor2Angle(int state) const { return looks_[state].angle; }
    void SetColor2Angle(int state, double angle) { looks_[state].angle = angle; }
    const std::wstring& GetGlowColor(int state) const { return looks_[state].glow; }
    void SetGlowColor(int state, const std::wstring& color) { looks_[state].glow = color; }

private:
    struct Look {
        std::wstring color2; // with it the text is a gradient
        double angle = 0;
        std::wstring glow;
    };
    Look looks_[kStateCount];
};

} // namespace ui
