#pragma once

#include <compare>
#include <map>
#include <memory>
#include <string>

using PangoContext = struct _PangoContext;
using PangoFontDescription = struct _PangoFontDescription;
using PangoLayout = struct _PangoLayout;

namespace ui {

// One look of one face at one size. Whoever asks for the same font twice gets the same object.
class Font {
public:
    struct Look {
        std::wstring face;
        int size = 12;    // pixels
        int weight = 400; // above 699 it counts as bold
        bool italic = false;
        bool underline = false;
        bool strike_out = false;
    };

    explicit Font(Look look);
    ~Font();
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;

    const Look& GetLook() const { return look_; }
    const PangoFontDescription* GetDescription() const { return description_.get(); }

    // Every line of a text in this font has this height and its letters stand this far below the line's top, whatever
    // script they are in; so the texts of neighbouring controls stand on one line, and capital letters in its middle.
    int GetLineHeight() const { return (look_.size * 14 + 9) / 10; }
    int GetBaseline() const { return (GetLineHeight() * 5 + look_.size * 36 / 10 + 5) / 10; }

private:
    struct DescriptionDeleter {
        void operator()(PangoFontDescription* description) const;
    };

    Look look_;
    std::unique_ptr<PangoFontDescription, DescriptionDeleter> description_;
};

// What every text of the toolkit is laid out with: fonts, resolution, smoothing and, for a right-to-left interface, the
// reading direction.
PangoContext* GetTextContext();
// Pango hangs scripts of mixed texts at lines of their own; this puts all letters of a layout back on one. Call it when
// the text and its width are set.
void PutOnOneBaseline(PangoLayout* layout);
// Pango gives the room that is left over to the ellipsis. Read from the right, that is a gap in front of it.
void PutEllipsisBesideText(PangoLayout* layout);

// Changes a font's strike-out and underline: -1 off, 0 as the font has it, 1 on, anything else the opposite.
struct FontVariantKey {
    int strike_out = 0;
    int underline = 0;

    auto operator<=>(const FontVariantKey&) const = default;
};

// An entry of the font table.
struct FontRecord {
    std::unique_ptr<Font> handle;
    std::wstring face;
    int size = 0;
    int weight = 0;
    bool bold = false;
    bool underline = false;
    bool strike_out = false;
    bool italic = false;
    std::map<FontVariantKey, std::unique_ptr<Font>> variants;
};

// The fonts of the theme by their ids. An empty id means the default font.
namespace UiResources {

// What the face "system" stands for; set before the toolkit starts.
void SetLanguageFontName(const std::wstring& face);

// The first font of an id stays. An empty id becomes the number of fonts so far; weight 0 means not given.
const Font* AddFont(std::wstring id, const std::wstring& face, int size, bool bold = false, bool underline = false,
                    bool strike_out = false, bool italic = false, bool is_default = false, int weight = 0);
const FontRecord* GetFontInfo(const std::wstring& id);
// The font itself or, with a key, the variant that GetFont has made for it; else none.
const Font* GetFontHandle(const std::wstring& id, const FontVariantKey* variant = nullptr);
// Makes the variant at the first request.
const Font* GetFont(const std::wstring& id, const FontVariantKey& variant);
void RemoveAllFonts();

} // namespace UiResources

// Font files that a theme brings along, for this process only.
class FontFiles {
public:
    static FontFiles* Instance();
    // The file lies in the theme's folder "font".
    void AddFontResource(const std::wstring& file, const std::wstring& face);
};

} // namespace ui
