/*
 * Fills a table of texts from lines of the form "key=text" and looks them up. LoadFromFile has the
 * lines read and trimmed, LoadLanguageStrings splits them and turns escapes into real characters,
 * and GetText hands out copies. Before a load each key gives an empty text.
 */
#include "uikit/core/LangStrings.h"

#include <algorithm>
#include <fstream>
#include <string_view>

#include "uikit/core/TextUtil.h"

namespace ui {

namespace {

constexpr std::size_t kLongestLine = 4095; // bytes; the rest counts as a line of its own

// Overlapping places are resolved from the end.
void ReplaceAllFromEnd(std::wstring& text, std::wstring_view find, std::wstring_view replacement)
{
    std::size_t place = text.rfind(find);
    while (place != std::wstring::npos) {
        text.replace(place, find.size(), replacement);
        // The search goes on before the place just written. At 0 it has to stop, as place - 1
        // would wrap round and search the whole text again.
        place = place == 0 ? std::wstring::npos : text.rfind(find, place - 1);
    }
}

// What a text file cannot hold as it is: blanks at the ends, an empty text, line breaks.
void ReplaceEscapes(std::wstring& text)
{
    // Runs after the trimming, which would take these blanks away again: "\sName:\s" becomes "
    // Name: ".
    if (text.size() > 1 && text.starts_with(L"\\s"))
        text.replace(0, 2, L" ");
    if (text.size() > 1 && text.ends_with(L"\\s"))
        text.replace(text.size() - 2, 2, L" ");
    if (text == L"\\0")
        text.clear();
    ReplaceAllFromEnd(text, L"\\n", L"\n");
}

std::vector<std::wstring> ReadLines(std::istream& file)
{
    std::vector<std::wstring> lines;
    std::string line;
    const auto keep = [&lines](std::string_view bytes) {
        std::wstring text = TextUtil::MBCSToUnicode(bytes);
        TextUtil::TrimLeft(text);
        TextUtil::TrimRight(text);
        if (!text.empty())
            lines.push_back(std::move(text));
    };
    while (std::getline(file, line)) {
        // A line of 5000 bytes is kept as pieces of 4095 and 905.
        for (std::size_t start = 0; start < line.size(); start += kLongestLine)
            keep(std::string_view(line).substr(start, kLongestLine));
    }
    return lines;
}

} // namespace

LangStrings* LangStrings::Instance()
{
    static LangStrings instance;
    return &instance;
}

bool LangStrings::LoadFromFile(const std::wstring& path)
{
    // Emptied before the file is opened, so a failed load leaves no texts behind.
    texts_.clear();
    std::ifstream file(TextUtil::UnicodeToMBCS(path));
    if (!file)
        return false;
    LoadLanguageStrings(ReadLines(file));
    return true;
}

void LangStrings::LoadLanguageStrings(const std::vector<std::wstring>& lines)
{
    for (const std::wstring& line : lines) {
        std::vector<std::wstring> parts = TextUtil::Split(line, L"=");
        // Split leaves out empty pieces, so "key=" has one part and is skipped, as is "a=b=c" with
        // three. An empty text is written as "\0".
        if (parts.size() != 2)
            continue;
        for (std::wstring& part : parts) {
            TextUtil::TrimLeft(part);
            TextUtil::TrimRight(part);
        }
        const std::wstring& key = parts[0];
        std::wstring& text = parts[1];
        ReplaceEscapes(text);
        // The language files are shared with a sister product.
        for (const std::wstring_view brand : {L"ZimZim", L"Zimzim", L"ZIMZIM", L"zimzim"})
            ReplaceAllFromEnd(text, brand, L"VEMO");
        // A semicolon anywhere in the key keeps the line out of the table. Of two lines with the
        // same key the later one wins.
        if (key.find(L';') == std::wstring::npos)
            texts_[key] = text;
    }
}

std::wstring LangStrings::GetText(const std::wstring& key) const
{
    const auto found = texts_.find(key);
    if (key.empty() || found == texts_.end())
        return {};
    std::wstring text = found->second;
    TextUtil::ReplaceAll(L"\\r", L"\r", text);
    TextUtil::ReplaceAll(L"\\n", L"\n", text);
    return text;
}

} // namespace ui
