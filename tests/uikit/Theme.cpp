#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <set>

#include "uikit/core/LangStrings.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/Font.h"
#include "uikit/render/Image.h"
#include "uikit/xml/XmlDocument.h"

using namespace ui;

// The theme and the texts that the program comes with.

namespace {

std::filesystem::path Resources()
{
    return std::filesystem::canonical(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "resources");
}

std::wstring Wide(const std::filesystem::path& path)
{
    return TextUtil::MBCSToUnicode(path.string());
}

std::set<std::string> Keys(const std::filesystem::path& file)
{
    std::set<std::string> keys;
    std::ifstream stream(file);
    for (std::string line; std::getline(stream, line);)
        if (line.starts_with("STR"))
            keys.insert(line.substr(0, line.find(' ')));
    return keys;
}

} // namespace

TEST_CASE("The theme defines what its own classes name")
{
    UiResources::Startup(Wide(Resources()) + L"/", {}, false, L"themes/default", L"lang/en");
    CHECK(UiResources::GetTextColor(L"app_default_hot_color") == 0xFF3DDBC4);
    CHECK(UiResources::GetTextColor(UiResources::GetDefaultTextColor()) != 0);
    CHECK(UiResources::GetTextColor(UiResources::GetDefaultDisabledColor()) != 0);
    REQUIRE(UiResources::GetFontInfo(L""));
    for (const wchar_t* id :
         {L"system_10", L"system_14", L"system_bold_8", L"system_bold_24", L"system_bold_underline_16"})
        CHECK(UiResources::GetFontInfo(id));

    XmlDocument theme;
    REQUIRE(theme.LoadFromFile(L"global.xml"));
    int classes = 0;
    for (XmlNode node = theme.GetRoot().GetChild(); node.IsValid(); node = node.GetSibling()) {
        if (std::wstring(node.GetName()) != L"Class")
            continue;
        ++classes;
        for (int i = 0; i < node.GetAttributeCount(); ++i) {
            const std::wstring name = node.GetAttributeName(i);
            const std::wstring value = node.GetAttributeValue(i);
            CAPTURE(TextUtil::UnicodeToMBCS(value));
            if (name.ends_with(L"color"))
                CHECK(UiResources::GetTextColor(value) != 0);
            if (name == L"font")
                CHECK(UiResources::GetFontInfo(value));
            if (name == L"class")
                CHECK_FALSE(UiResources::GetClassAttributes(value).empty());
            if (name.ends_with(L"image")) {
                ImageDrawParams image;
                image.SetImageString(value);
                CHECK_FALSE(UiResources::FindImageFile(UiResources::GetResourcePath() + image.file).empty());
            }
        }
    }
    CHECK(classes > 10);
}

TEST_CASE("Every picture of the theme can be drawn")
{
    int count = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(Resources() / "themes/default")) {
        const std::string extension = entry.path().extension();
        if (extension != ".svg" && extension != ".png" && extension != ".gif")
            continue;
        CAPTURE(entry.path().string());
        const auto picture = UiResources::GetImage(Wide(entry.path()));
        REQUIRE(picture);
        CHECK(picture->GetFrameCount() > 0);
        ++count;
    }
    CHECK(count > 100);
}

TEST_CASE("Every language has every text")
{
    const std::set<std::string> english = Keys(Resources() / "lang/en/gdstrings.ini");
    CHECK(english.size() > 100);
    for (const wchar_t* code : {L"zh_CN", L"en", L"ms", L"in_ID", L"th", L"vi", L"fr", L"pt", L"es", L"ru", L"ar"}) {
        const std::filesystem::path file = Resources() / "lang" / code / "gdstrings.ini";
        CAPTURE(file.string());
        CHECK(Keys(file) == english);
        REQUIRE(LangStrings::Instance()->LoadFromFile(Wide(file)));
        CHECK_FALSE(LangStrings::Instance()->GetText(L"STRID_LOADING").empty());
        CHECK_FALSE(LangStrings::Instance()->GetText(L"STRING_OK").empty());
    }
}
