#pragma once

#include <map>
#include <string>
#include <vector>

namespace ui {

// The texts of the interface in the current language, by key.
class LangStrings {
public:
    static LangStrings* Instance();

    // Replaces the table by the lines "key=text" of a UTF-8 file; false when it cannot be opened.
    bool LoadFromFile(const std::wstring& path);
    // Empty for a key that is not there.
    std::wstring GetText(const std::wstring& key) const;

private:
    void LoadLanguageStrings(const std::vector<std::wstring>& lines);

    std::map<std::wstring, std::wstring> texts_;
};

} // namespace ui
