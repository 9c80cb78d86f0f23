#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>

#include "uikit/xml/XmlDocument.h"

using namespace ui;

namespace {

std::wstring Attribute(const XmlNode& node, const wchar_t* name)
{
    std::wstring value = L"(none)";
    node.GetAttributeValueByName(name, value);
    return value;
}

} // namespace

TEST_CASE("Well-formed and broken texts")
{
    const struct {
        const wchar_t* text;
        const char* error; // empty: it loads
    } cases[] = {
        {L"", ""},
        {L"  <?xml version=\"1.0\"?> <!-- only -> this --> ", ""},
        {L"<A/><B/>", ""},
        {L"<A>text<B/></A>", ""},
        {L"<A><B>", ""},
        {L"<A><B><C></A>", "Unmatched closing tag"},
        {L"<A><B><C>", "Expected end-tag start"},
        {L"<A><B><C/>", "Expected start tag"},
        {L"<A><B></A>", "Unmatched closing tag"},
        {L"<A><B/>text</A>", "Expected start tag"},
        {L"text", "Expected start tag"},
        {L"<A", "Error parsing element name"},
        {L"<A b", "Error while parsing attributes"},
        {L"<A b='c'/>", "Expected attribute value"},
        {L"<A b=\"c", "Error while parsing attribute string"},
        {L"<A / >", "Expected start-tag closing"},
    };
    for (const auto& [text, error] : cases) {
        XmlDocument document;
        CHECK(document.Load(text) == (*error == 0));
        CHECK(document.GetLastErrorMessage() == error);
        CHECK((*error == 0 || !document.GetRoot().IsValid()));
    }
}

TEST_CASE("Elements, names and attributes read back")
{
    const XmlDocument document(L"<Window size=\"800,600\" text = \"&lt;a&gt; &amp;&quot;&apos; &#10; &b\" empty=\"\">\n"
                               L"  text <Box/><HBox name=\"row\"><Label></Label ></HBox>\n</Window>");
    const XmlNode root = document.GetRoot();
    REQUIRE(root.IsValid());
    CHECK(std::wstring(root.GetName()) == L"Window");
    CHECK(root.GetAttributeCount() == 3);
    CHECK(Attribute(root, L"size") == L"800,600");
    CHECK(Attribute(root, L"text") == L"<a> &\"' &#10; &b");
    CHECK(Attribute(root, L"empty").empty());
    CHECK(Attribute(root, L"Size") == L"(none)");

    const XmlNode box = root.GetChild();
    CHECK(std::wstring(box.GetName()) == L"Box");
    CHECK_FALSE(box.HasChildren());
    const XmlNode row = box.GetSibling();
    CHECK(Attribute(row, L"name") == L"row");
    CHECK(std::wstring(row.GetChild().GetName()) == L"Label");
    CHECK_FALSE(row.GetSibling().IsValid());
    CHECK(XmlNode().GetName() == nullptr);
    CHECK(XmlNode().GetAttributeCount() == 0);
}

TEST_CASE("Limits: 64 attributes, 256 levels, 4 MiB")
{
    std::wstring text = L"<A";
    for (int i = 0; i < 65; ++i)
        text += L" a" + std::to_wstring(i) + L"=\"" + std::to_wstring(i) + L"\"";
    const XmlDocument many(text + L"><B c=\"d\"/></A>");
    CHECK(many.GetRoot().GetAttributeCount() == 64);
    CHECK(std::wstring(many.GetRoot().GetAttributeValue(63)) == L"63");
    CHECK(std::wstring(many.GetRoot().GetAttributeName(64)).empty());
    CHECK(Attribute(many.GetRoot().GetChild(), L"c") == L"d");

    std::wstring deep;
    for (int i = 0; i < 100000; ++i)
        deep += L"<A>";
    CHECK_FALSE(XmlDocument().Load(deep));

    const std::filesystem::path file = std::filesystem::temp_directory_path() / "vemo-größe.xml";
    const auto load = [&](std::size_t size) {
        std::string bytes = "\xEF\xBB\xBF<A b=\"é\"/>";
        bytes.resize(size, ' ');
        std::ofstream(file, std::ios::binary) << bytes;
        XmlDocument document;
        document.LoadFromFile(L"/tmp/vemo-größe.xml");
        return document.GetRoot().IsValid() ? std::string("loaded") : document.GetLastErrorMessage();
    };
    CHECK(load(4 * 1024 * 1024) == "loaded");
    CHECK(load(4 * 1024 * 1024 + 1) == "File too large");
    CHECK(load(0) == "File is empty");
    std::filesystem::remove(file);
    XmlDocument document;
    CHECK_FALSE(document.LoadFromFile(L"/tmp/vemo-größe.xml"));
    CHECK(document.GetLastErrorMessage() == "Error opening file");
}

TEST_CASE("Texts in UTF-8 and both kinds of UTF-16")
{
    const std::string utf8 = "<A b=\"é\xF0\x9F\x8E\xAC\"/>";
    std::string little = "\xFF\xFE";
    std::string big = "\xFE\xFF";
    for (const char16_t unit : std::u16string(u"<A b=\"é\U0001F3AC\"/>")) {
        little += {static_cast<char>(unit & 0xFF), static_cast<char>(unit >> 8)};
        big += {static_cast<char>(unit >> 8), static_cast<char>(unit & 0xFF)};
    }
    const struct {
        std::string bytes;
        XmlDocument::Encoding encoding;
    } cases[] = {{utf8, XmlDocument::Encoding::Utf8},
                 {"\xEF\xBB\xBF" + utf8, XmlDocument::Encoding::Utf8},
                 {little, XmlDocument::Encoding::Utf16},
                 {big, XmlDocument::Encoding::Utf16}};
    for (const auto& [bytes, encoding] : cases) {
        XmlDocument document;
        CHECK(document.LoadFromMem(bytes.data(), bytes.size(), encoding));
        CHECK(Attribute(document.GetRoot(), L"b") == L"é\U0001F3AC");
    }
    CHECK_FALSE(XmlDocument().LoadFromMem(utf8.data(), utf8.size(), XmlDocument::Encoding::Utf16));
}
