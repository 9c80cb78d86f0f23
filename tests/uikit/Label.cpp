/*
 * Checks where a label's text comes from, how large it makes the label, and in which colours it is
 * painted. Painted draws a control on an empty canvas and returns the area it touched and its
 * strongest pixel. A Toolkit is created first where fonts, colours or strings are needed. Text
 * sizes depend on the font, so they are compared with each other or with limits and not with fixed
 * numbers.
 */
#include <doctest/doctest.h>

#include "tests/uikit/Canvas.h"
#include "tests/uikit/ControlTree.h"
#include "tests/uikit/LayoutWindow.h"
#include "uikit/controls/Option.h"
#include "uikit/core/LangStrings.h"
#include "uikit/render/RenderContext.h"

using namespace ui;

namespace {

const std::string kTheme = R"(<Global defaultfontcolor="white"><TextColor name="white" value="#FFFFFFFF"/>
                              <Font id="font" name="Noto Sans" size="14" default="true"/></Global>)";

// Where the control painted something, and its brightest pixel.
std::pair<UiRect, std::uint32_t> Painted(Control& control, int width, int height)
{
    Canvas picture(width, height);
    control.AlphaPaint(*picture, {0, 0, width, height});
    // Pixels are compared as whole numbers: alpha counts first, then red, green and blue. Smoothed
    // edges have less alpha, so the result is the full colour of the letters' inside.
    std::uint32_t brightest = 0;
    for (int i = 0; i < width * height; ++i)
        brightest = std::max(brightest, picture.At(i % width, i / width));
    return {picture.Drawn(), brightest};
}

} // namespace

TEST_CASE("A text id holds ids and literal text")
{
    const Toolkit toolkit;
    Toolkit::Write("strings.ini", "A=first\nB=second\n");
    LangStrings::Instance()->LoadFromFile(UiResources::GetResourcePath() + L"strings.ini");
    struct Case {
        std::wstring id;
        std::wstring text;
    };
    // Text without brackets is an id as a whole; with brackets they hold the ids and the rest is
    // literal. A doubled bracket stands for one of its kind, so "[A]x]]y" gives "first" and "x]y".
    // An unknown id or an unclosed bracket gives no text.
    const Case cases[] = {
        {L"A", L"first"}, {L"[A] - [B]", L"first - second"}, {L"x[A]", L"xfirst"}, {L"[A]x]]y", L"firstx]y"},
        {L"[[A]]", L""}, // only a literal, which shows with ids alone
        {L"[A", L""},     {L"[A][B]", L"firstsecond"},       {L"", L""},           {L"C", L""},
    };
    for (const Case& test : cases) {
        Label label;
        label.SetTextId(test.id);
        CHECK(label.GetText() == test.text);
        // The label's own text goes before the id, and emptying it brings the text of the id back.
        label.SetText(L"own");
        CHECK(label.GetText() == L"own");
        label.SetText(L"");
        CHECK(label.GetText() == test.text);
    }
}

TEST_CASE("Alignment words")
{
    struct Case {
        const wchar_t* words;
        unsigned format;
    };
    // "center" alone centres both ways. Beside "vcenter" the order matters: after it, "center"
    // adds nothing, before it, both flags are set. Words are also found without a comma between
    // them, as in "leftvcenter".
    const Case cases[] = {
        {L"center", DT_CENTER | DT_VCENTER},
        {L"vcenter", DT_VCENTER},
        {L"vcenter,center", DT_VCENTER},
        {L"center,vcenter", DT_CENTER | DT_VCENTER},
        {L"right,bottom", DT_RIGHT | DT_BOTTOM},
        {L"top", 0},
        {L"leftvcenter", DT_VCENTER},
    };
    for (const Case& test : cases) {
        Label label;
        label.SetAttribute(L"align", test.words);
        // DT_LEFT and DT_TOP are 0, so "top" shows as the absence of the other flags.
        CHECK((label.GetTextFormat() & (DT_CENTER | DT_RIGHT | DT_VCENTER | DT_BOTTOM)) == test.format);
    }
}

TEST_CASE("A label is as large as its text")
{
    const Toolkit toolkit(L"en_US", kTheme);
    ControlTree page(LR"(<VBox><Label name="label" text="Some text to measure" textpadding="3,1,4,2"/>
                         <Label name="lines" singleline="false" width="stretch" height="auto"/>
                         <Label name="limited" singleline="false" maxwidth="stretch"/></VBox>)",
                     {100, 300});
    auto* label = page.Find<Label>(L"label");
    // The estimate includes the padding of 3 on the left and 4 on the right, between which the
    // drawing has to stay.
    const CSize size = label->EstimateSize({1000, 1000});
    CHECK(size.cx > 100);
    label->SetPos({{}, size});
    // The canvas is larger than the label, so text that runs over its edge would be seen.
    const UiRect drawn = Painted(*label, 300, 60).first;
    CHECK(drawn.left >= 3);
    CHECK(drawn.right > size.cx - 12); // the end is there, not an ellipsis far before it
    CHECK(drawn.right <= size.cx - 4);
    CHECK(Label().EstimateSize({100, 100}) == CSize());
    CHECK(LabelBox().GetFixedWidth() == kStretch);

    const int width = label->GetWidth();
    UiResources::AddFont(L"large", L"Noto Sans", 28);
    label->SetFont(L"large");
    // Setting the same position lays the tree out again, and the label must then be measured with
    // the new font.
    page.root->SetPos(page.root->GetPos());
    // The font is twice as large but the padding stays the same, so the width does not quite
    // double.
    CHECK(label->GetWidth() > width * 3 / 2);

    for (const wchar_t* name : {L"lines", L"limited"}) {
        auto* lines = page.Find<Label>(name);
        lines->SetText(L"A long text that does not fit into one line of a hundred pixels");
        page.root->SetPos(page.root->GetPos());
        CHECK(lines->GetWidth() == 100);
        // size.cy less the padding of 1 + 2 is the height of one line, so this asks for more than
        // two lines.
        CHECK(lines->GetHeight() > 2 * (size.cy - 3));
        const int height = lines->GetHeight();
        page.root->SetPos({0, 0, 200, 300}); // breaks elsewhere
        CHECK(lines->GetHeight() < height);
        // Back to the narrow page, from which the next label starts.
        page.root->SetPos({0, 0, 100, 300});
    }
}

TEST_CASE("A label of one line shows one line, whatever breaks came with its text")
{
    const Toolkit toolkit(L"en_US", kTheme);
    // Returns the estimated size and the painted area together, so that a break which changed the
    // layout or the drawing would show as a difference.
    const auto draw = [](const std::wstring& text) {
        Label label;
        label.SetText(text);
        const CSize size = label.EstimateSize({1000, 1000});
        label.SetPos({0, 0, 300, 20});
        return std::tuple(size.cx, size.cy, Painted(label, 300, 20).first);
    };
    // Each kind of break counts as one space, "\r\n" included, though it is two characters.
    for (const wchar_t* text : {L"Lantern\nTide", L"Lantern\r\nTide", L"Lantern\u2028Tide"})
        CHECK((draw(text) == draw(L"Lantern Tide")));
}

TEST_CASE("The tooltip shows while the text is cut off")
{
    const Toolkit toolkit(L"en_US", kTheme);
    ControlTree page(LR"(<VBox><Label name="label" width="40" height="20" text="A text wider than that"
                         tooltiptext="all&lt;n&gt;of it" autotooltip="true"/></VBox>)");
    auto* label = page.Find<Label>(L"label");
    // The text is wider than the 40 pixels. "<n>" in the attribute stands for a line break.
    CHECK(label->GetToolTipText() == L"all\r\nof it");
    label->SetPos({0, 0, 400, 40});
    CHECK(label->GetToolTipText() == L"");
    // Made narrow again, the label must decide anew and not keep the answer from the wide one.
    label->SetPos({0, 0, 40, 40});
    CHECK(label->GetToolTipText() == L"all\r\nof it");
}

TEST_CASE("States fall back to others' colours, and selected ones have their own")
{
    const Toolkit toolkit(L"en_US", kTheme);
    CheckBox box;
    box.SetPos({0, 0, 100, 30});
    box.SetText(L"MMMM");
    // An empty colour counts as none, so the disabled state falls back to the normal one.
    box.ApplyAttributeList(LR"(normaltextcolor="#FF0000FF" selectedtextcolor="#FF00FF00" disabledtextcolor="")");
    int used = 0;
    CHECK(box.GetPaintStateTextColor(kPushed, used) == L"#FF0000FF");
    // The call also reports the state whose colour it took, here the normal one for a pushed box.
    CHECK(used == kNormal);
    CHECK(box.GetPaintStateTextColor(kDisabled, used) == L"#FF0000FF");
    CHECK(Painted(box, 100, 30).second == 0xFF0000FF);
    box.Selected(true);
    CHECK(Painted(box, 100, 30).second == 0xFF00FF00);
    box.Selected(false);

    box.SetStateTextColor(kHot, L"#FFFF0000");
    // At 255 the hot colour covers the normal one fully; less would give a mixture.
    box.SetHotAlpha(255);
    CHECK(Painted(box, 100, 30).second == 0xFFFF0000);
    // Pushed now takes the hot colour, which goes before the normal one as soon as it is set.
    CHECK(box.GetPaintStateTextColor(kPushed, used) == L"#FFFF0000");
}

TEST_CASE("Pieces of text in colours of their own")
{
    const Toolkit toolkit(L"en_US", kTheme);
    Label label;
    label.SetPos({0, 0, 200, 30});
    // Red is larger than green in Painted's comparison, so a single full red pixel would show in
    // the result.
    label.SetStateTextColor(kHot, L"#FFFF0000");
    label.use_color_segments = true;
    // The empty piece keeps its place, so that the texts and colours after it still belong
    // together.
    label.segment_texts = {L"MM", L"", L"MMMM"};
    label.segment_colors = {0xFF00FF00, 0, 0xFF00FF00};
    const auto [drawn, color] = Painted(label, 200, 30);
    CHECK(color == 0xFF00FF00);
    // One text against three colours: lists of different length paint nothing.
    label.segment_texts = {L"MM"};
    CHECK(Painted(label, 200, 30).first.IsEmpty());
    label.segment_colors = {0xFF00FF00};
    // Two letters of the former six take about a third of the width.
    CHECK(Painted(label, 200, 30).first.GetWidth() < drawn.GetWidth() / 2);
}
