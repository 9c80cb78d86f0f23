/*
 * Reads the theme and language files next to the test program and looks for names that lead
 * nowhere. Fonts, classes, texts and pictures named in layouts are looked up, the pictures are
 * loaded, and the keys of the languages are compared with the English ones. The loaded theme is
 * state shared through UiResources: the first case sets it up with Startup, and the case about
 * layouts asks for its fonts without a Startup of its own.
 */
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <functional>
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
    // Found from the executable and not from the working directory, so the tests can be started
    // anywhere. canonical throws if the folder does not exist.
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
    // A key runs from STR to the first space; without a space the whole line is taken. A file that
    // cannot be opened gives an empty set, which then differs from the English one.
    for (std::string line; std::getline(stream, line);)
        if (line.starts_with("STR"))
            keys.insert(line.substr(0, line.find(' ')));
    return keys;
}

} // namespace

TEST_CASE("The theme defines the fonts and colours that everything falls back on")
{
    UiResources::Startup(Wide(Resources()) + L"/", {}, false, L"themes/default", L"lang/en");
    CHECK(UiResources::GetTextColor(L"app_default_hot_color") == 0xFF3DDBC4);
    // A colour of 0 is taken as missing, here and in the loop over global.xml.
    CHECK(UiResources::GetTextColor(UiResources::GetDefaultTextColor()) != 0);
    CHECK(UiResources::GetTextColor(UiResources::GetDefaultDisabledColor()) != 0);
    REQUIRE(UiResources::GetFontInfo(L""));
    for (const wchar_t* id :
         {L"system_10", L"system_14", L"system_bold_8", L"system_bold_24", L"system_bold_underline_16"})
        CHECK(UiResources::GetFontInfo(id));

    XmlDocument theme;
    REQUIRE(theme.LoadFromFile(L"global.xml"));
    for (XmlNode node = theme.GetRoot().GetChild(); node.IsValid(); node = node.GetSibling())
        for (int i = 0; i < node.GetAttributeCount(); ++i)
            if (std::wstring(node.GetAttributeName(i)).ends_with(L"color"))
                CHECK(UiResources::GetTextColor(node.GetAttributeValue(i)) != 0);
}

TEST_CASE("Layouts name only pictures, fonts, classes and texts that are there")
{
    const std::set<std::string> texts = Keys(Resources() / "lang/en/gdstrings.ini");
    std::set<std::wstring> classes; // also those that a window defines for the layouts it includes
    // A std::function, since the lambda has to call itself by name for the children.
    const std::function<void(const XmlNode&)> collect = [&](const XmlNode& node) {
        std::wstring name;
        if (std::wstring(node.GetName()) == L"Class" && node.GetAttributeValueByName(L"name", name))
            classes.insert(name);
        for (XmlNode child = node.GetChild(); child.IsValid(); child = child.GetSibling())
            collect(child);
    };
    // Folder of the layout being visited, set by the loop below before check runs; pictures are
    // searched from there.
    std::wstring folder;
    const std::function<void(const XmlNode&)> check = [&](const XmlNode& node) {
        for (int i = 0; i < node.GetAttributeCount(); ++i) {
            const std::wstring name = node.GetAttributeName(i);
            const std::wstring value = node.GetAttributeValue(i);
            CAPTURE(TextUtil::UnicodeToMBCS(name + L"=" + value));
            if (name == L"font")
                CHECK(UiResources::GetFontInfo(value));
            if (name == L"class")
                for (const std::wstring& one : TextUtil::Split(value, L" "))
                    CHECK(classes.contains(one));
            if (name.ends_with(L"textid") && value.starts_with(L"STR"))
                CHECK(texts.contains(TextUtil::UnicodeToMBCS(value)));
            if (name.ends_with(L"image") && !value.empty()) {
                ImageDrawParams image;
                // The attribute may hold more than a file name, so SetImageString picks the file
                // out of it.
                image.SetImageString(value);
                CHECK_FALSE(UiResources::FindImageFile(UiResources::GetImageFullPath(image.file, folder)).empty());
            }
        }
        for (XmlNode child = node.GetChild(); child.IsValid(); child = child.GetSibling())
            check(child);
    };
    const std::filesystem::path theme = Resources() / "themes/default";
    // Two rounds over the files: a layout may use a class from a file that comes later, and the
    // order of the directory iterator is not specified. So the classes are complete before check
    // starts.
    for (const auto& visit : {collect, check}) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(theme)) {
            if (entry.path().extension() != ".xml")
                continue;
            CAPTURE(entry.path().string());
            // For a layout directly in the theme folder this is "./".
            folder = Wide(std::filesystem::relative(entry.path().parent_path(), theme)) + L"/";
            XmlDocument layout;
            CHECK_MESSAGE(layout.LoadFromFile(Wide(entry.path())), layout.GetLastErrorMessage());
            visit(layout.GetRoot());
        }
    }
    CHECK(classes.size() > 10);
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
    // Keeps the case from passing when the folder is empty or the extensions match nothing.
    CHECK(count > 100);
}

TEST_CASE("Every language has every text")
{
    const std::set<std::string> english = Keys(Resources() / "lang/en/gdstrings.ini");
    CHECK(english.size() > 100);
    for (const wchar_t* code : {L"zh_CN", L"en", L"ms", L"in_ID", L"th", L"vi", L"fr", L"pt", L"es", L"ru", L"ar"}) {
        const std::filesystem::path file = Resources() / "lang" / code / "gdstrings.ini";
        CAPTURE(file.string());
        // The sets must be equal, so a key too many fails as well as a missing one.
        CHECK(Keys(file) == english);
        REQUIRE(LangStrings::Instance()->LoadFromFile(Wide(file)));
        CHECK_FALSE(LangStrings::Instance()->GetText(L"STRID_LOADING").empty());
        CHECK_FALSE(LangStrings::Instance()->GetText(L"STRING_OK").empty());
    }
}
