#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "uikit/core/UserDataBase.h"

namespace lang {

// One row of the language table; a list item can carry it.
struct Language : ui::UserDataBase {
    Language() = default;
    Language(std::uint16_t langid, std::wstring name, std::wstring code, std::wstring font, bool right_to_left = false)
        : langid(langid),
          name(std::move(name)),
          code(std::move(code)),
          font(std::move(font)),
          right_to_left(right_to_left)
    {
    }

    std::uint16_t langid = 0; // language and region, numbered as the service and the table know them
    std::wstring name;        // in the language itself
    std::wstring code;        // what the service and the folder of texts call it
    std::wstring font;        // the face of the interface
    bool right_to_left = false;
};

inline constexpr wchar_t kDefaultLanguageCode[] = L"en";

// Several regions share a code; whoever looks one up takes the first row that fits.
std::span<const Language> GetLanguageTable();

// The first row of that code, or an empty one.
Language FindLanguage(const std::wstring& code);
// The first row of each code: what the viewer can choose from.
std::vector<Language> GetLanguagesToChoose();

// The language of the desktop; 0 when it is none that the table could have.
std::uint16_t GetDesktopLanguage();

// The code to run in: the viewer's choice if there is one, else the desktop's language. English where we have no texts.
std::wstring ChooseLanguageCode(const std::string& chosen, std::uint16_t desktop_language);

// Gives the toolkit the face and the direction of a language, before it starts.
void PrepareInterface(const std::wstring& code);

// The form that stands with a count, and the count in it: of "{} day|{} days" "3 days". A language has its forms in the
// order of their smallest count from 1 on; those without plural have one.
std::wstring CountText(const std::wstring& forms, const std::wstring& code, std::uint64_t count);

std::wstring NameEpisode(int number); // "Episode 3" in the words of the interface

} // namespace lang
