/*
 * Keeps the theme's fonts in one table by id and sets up the Pango context that texts are laid out
 * with. AddFont makes a record that owns its Font; GetFont derives underlined or struck-out
 * variants and stores them in the same record, where GetFontHandle finds them without making any.
 * The pointers handed out belong to the table and last until RemoveAllFonts. Two helpers adjust
 * lines that Pango has already computed, and FontFiles makes further font files known to it.
 */
#include "uikit/render/Font.h"

#include <algorithm>

#include <fontconfig/fontconfig.h>
#include <glog/logging.h>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>

#include "uikit/core/DpiScaler.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/Pixels.h"
#include "uikit/render/TextLayout.h"

namespace ui {

namespace {

// Follow the face that was asked for: letters that it lacks, or all of them when it is not installed.
constexpr char kFamilies[] = ",Noto Sans,Noto Sans CJK SC,Noto Sans Thai,Noto Sans Arabic";
constexpr int kNormalWeight = 400;
constexpr int kBoldWeight = 700;

struct FontTable {
    std::map<std::wstring, std::unique_ptr<FontRecord>> records;
    std::wstring default_id;
    std::wstring language_font = L"Microsoft YaHei UI";
};

FontTable& Table()
{
    // Built at the first call, so code that runs during static initialisation can use it already.
    static FontTable table;
    return table;
}

FontRecord* FindRecord(const std::wstring& id)
{
    // The default id is empty until a default font is added, and AddFont stores nothing under an
    // empty id, so the search then fails and the result is null.
    const auto found = Table().records.find(id.empty() ? Table().default_id : id);
    return found == Table().records.end() ? nullptr : found->second.get();
}

bool Modified(bool flag, int modifier)
{
    if (modifier == 0)
        return flag;
    return modifier == -1 ? false : modifier == 1 ? true : !flag;
}

} // namespace

void Font::DescriptionDeleter::operator()(PangoFontDescription* description) const
{
    pango_font_description_free(description);
}

Font::Font(Look look) : look_(std::move(look)), description_(pango_font_description_new())
{
    look_.size = std::clamp(look_.size, 1, 1000);
    std::wstring face = look_.face; // a comma would separate two families
    std::erase(face, L',');
    pango_font_description_set_family(description_.get(), (TextUtil::UnicodeToMBCS(face) + kFamilies).c_str());
    // An absolute size is in device units, so the context's resolution does not scale it: 12
    // pixels become 12 * 1024 = 12288 Pango units.
    pango_font_description_set_absolute_size(description_.get(), look_.size * PANGO_SCALE);
    pango_font_description_set_weight(description_.get(),
                                      static_cast<PangoWeight>(std::clamp(look_.weight, 100, kBoldWeight)));
    pango_font_description_set_style(description_.get(), look_.italic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
}

Font::~Font() = default;

PangoContext* GetTextContext()
{
    static PangoContext* const context = [] {
        PangoContext* made = pango_font_map_create_context(pango_cairo_font_map_get_default());
        const std::unique_ptr<cairo_font_options_t, Deleter<cairo_font_options_destroy>> options(
            cairo_font_options_create());
        // Coloured edges would show on see-through windows.
        cairo_font_options_set_antialias(options.get(), CAIRO_ANTIALIAS_GRAY);
        cairo_font_options_set_hint_style(options.get(), CAIRO_HINT_STYLE_SLIGHT);
        cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_ON);
        pango_cairo_context_set_font_options(made, options.get());
        pango_cairo_context_set_resolution(made, 96);
        return made;
    }();
    // Asked anew at each call, as the context outlives a change of the interface's direction.
    const PangoDirection direction = UiResources::IsRightToLeft() ? PANGO_DIRECTION_RTL : PANGO_DIRECTION_LTR;
    if (pango_context_get_base_dir(context) != direction)
        pango_context_set_base_dir(context, direction);
    return context;
}

void PutOnOneBaseline(PangoLayout* layout)
{
    // The offsets sit in lines that Pango keeps with the layout and computes anew after a change
    // of text or width, which brings its own offsets back.
    for (const GSList* line = pango_layout_get_lines_readonly(layout); line; line = line->next)
        for (const GSList* run = static_cast<PangoLayoutLine*>(line->data)->runs; run; run = run->next)
            static_cast<PangoLayoutRun*>(run->data)->y_offset = 0;
}

void PutEllipsisBesideText(PangoLayout* layout)
{
    if (!pango_layout_is_ellipsized(layout))
        return;
    for (const GSList* run = pango_layout_get_line_readonly(layout, 0)->runs; run; run = run->next) {
        const auto* const piece = static_cast<const PangoLayoutRun*>(run->data);
        const PangoAnalysis& analysis = piece->item->analysis;
        // An odd level means right to left; in text read from the left the spare room already lies
        // behind the ellipsis.
        if (!(analysis.flags & PANGO_ANALYSIS_FLAG_IS_ELLIPSIS) || analysis.level % 2 == 0)
            continue;
        PangoGlyphInfo& last = piece->glyphs->glyphs[piece->glyphs->num_glyphs - 1];
        PangoRectangle own;
        pango_font_get_glyph_extents(analysis.font, last.glyph, nullptr, &own);
        // Moves the drawing and not the width, so the neighbours stay put: a glyph 8 wide in a
        // room of 20 shifts right by 12. The shift adds up, so call this once for the same lines.
        last.geometry.x_offset += last.geometry.width - own.width;
    }
}

void UiResources::SetLanguageFontName(const std::wstring& face)
{
    Table().language_font = face;
}

const Font* UiResources::AddFont(std::wstring id, const std::wstring& face, int size, bool bold, bool underline,
                                 bool strike_out, bool italic, bool is_default, int weight)
{
    FontTable& table = Table();
    if (id.empty())
        id = std::to_wstring(table.records.size());
    DpiScaler::Instance()->ScaleInt(size);
    // Bold without a weight gives 400 + 700 = 1100. The record and the look keep that number,
    // while the constructor of Font limits what Pango gets to 700.
    if (weight == 0)
        weight = bold ? kNormalWeight + kBoldWeight : kNormalWeight;

    // Stands before the search for an existing record, so adding a known id again can still make
    // it the default, though its font stays.
    if (is_default)
        table.default_id = id;
    std::unique_ptr<FontRecord>& record = table.records[id];
    if (record)
        return record->handle.get();
    record = std::make_unique<FontRecord>();
    // The name is taken over now; a later SetLanguageFontName does not reach fonts that are
    // already in the table.
    record->face = face == L"system" ? table.language_font : face;
    record->size = size;
    record->weight = weight;
    record->bold = bold;
    record->underline = underline;
    record->strike_out = strike_out;
    record->italic = italic;
    record->handle = std::make_unique<Font>(Font::Look{record->face, size, weight, italic, underline, strike_out});
    return record->handle.get();
}

const FontRecord* UiResources::GetFontInfo(const std::wstring& id)
{
    return FindRecord(id);
}

const Font* UiResources::GetFontHandle(const std::wstring& id, const FontVariantKey* variant)
{
    const FontRecord* record = FindRecord(id);
    if (!record || !variant)
        return record ? record->handle.get() : nullptr;
    const auto found = record->variants.find(*variant);
    return found == record->variants.end() ? nullptr : found->second.get();
}

const Font* UiResources::GetFont(const std::wstring& id, const FontVariantKey& variant)
{
    FontRecord* record = FindRecord(id);
    if (!record)
        return nullptr;
    std::unique_ptr<Font>& font = record->variants[variant];
    if (!font) {
        // The look of the handle already has the resolved face and the final size, so nothing is
        // scaled twice.
        Font::Look look = record->handle->GetLook();
        look.underline = Modified(record->underline, variant.underline);
        look.strike_out = Modified(record->strike_out, variant.strike_out);
        font = std::make_unique<Font>(look);
    }
    return font.get();
}

void UiResources::RemoveAllFonts()
{
    ForgetTextLayouts();
    // The default id stays, so an empty id finds nothing until a font with that id or a new
    // default is added.
    Table().records.clear();
}

FontFiles* FontFiles::Instance()
{
    static FontFiles files;
    return &files;
}

void FontFiles::AddFontResource(const std::wstring& file, const std::wstring& /*face*/)
{
    const std::string path = TextUtil::UnicodeToMBCS(UiResources::GetImageFullPath(L"font/" + file, L""));
    if (!FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path.c_str()))) {
        LOG(WARNING) << "FontFiles::AddFontResource: no font in " << path;
        return;
    }
    // Pango caches what fontconfig told it earlier; without this call the new file could go
    // unnoticed.
    pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(pango_cairo_font_map_get_default()));
}

} // namespace ui
