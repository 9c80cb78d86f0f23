#include <elf.h>

#include <array>
#include <charconv>
#include <cstring>
#include <tuple>
#include <vector>

#include "utility/Client.h"
#include "utility/File.h"

namespace utility::client {

namespace {

template <class T>
bool ReadAt(const File& file, std::uint64_t offset, T* data, std::size_t count = 1)
{
    auto size = static_cast<ssize_t>(count * sizeof(T));
    return pread(file.Get(), data, static_cast<std::size_t>(size), static_cast<off_t>(offset)) == size;
}

auto FirstThree(const ClientVersion& version)
{
    return std::tuple(version.major, version.minor, version.build);
}
auto All(const ClientVersion& version)
{
    return std::tuple_cat(FirstThree(version), std::tuple(version.revision));
}

// As the standard library reads a number: blanks, a sign, digits. False when there is none in 32 bits.
bool ParsePart(const std::string& text, std::int16_t& part)
{
    std::size_t begin = text.find_first_not_of(" \t\r\n\v\f");
    if (begin == std::string::npos)
        return false;
    begin += text[begin] == '+' && begin + 1 < text.size() && text[begin + 1] != '-';
    std::int32_t number = 0;
    if (std::from_chars(text.data() + begin, text.data() + text.size(), number).ec != std::errc())
        return false;
    part = static_cast<std::int16_t>(number);
    return true;
}

} // namespace

ClientVersion GetClientVersion()
{
    static const ClientVersion version = GetFileVersion(L"/proc/self/exe"); // each usage event asks
    return version;
}

// The build puts the version into a section of its own in every program and library (cmake/version.cpp.in).
ClientVersion GetFileVersion(const std::wstring& path)
{
    File file = OpenToRead(path);
    Elf64_Ehdr header = {};
    if (!file || !ReadAt(file, 0, &header) || std::memcmp(header.e_ident, ELFMAG, SELFMAG) != 0 ||
        header.e_ident[EI_CLASS] != ELFCLASS64 || header.e_shentsize != sizeof(Elf64_Shdr) ||
        header.e_shstrndx >= header.e_shnum)
        return {};
    std::vector<Elf64_Shdr> sections(header.e_shnum);
    if (!ReadAt(file, header.e_shoff, sections.data(), sections.size()))
        return {};

    static constexpr char kName[] = ".vemo.version";
    for (const Elf64_Shdr& section : sections) {
        char name[sizeof kName] = {};
        std::array<std::int16_t, 4> parts = {};
        if (section.sh_size >= sizeof parts &&
            ReadAt(file, sections[header.e_shstrndx].sh_offset + section.sh_name, &name) &&
            std::memcmp(name, kName, sizeof kName) == 0 && ReadAt(file, section.sh_offset, &parts))
            return {parts[0], parts[1], parts[2], parts[3]};
    }
    return {};
}

ClientVersion ParseClientVersion(const std::string& text)
{
    ClientVersion version;
    std::size_t begin = 0;
    for (std::int16_t* part : {&version.major, &version.minor, &version.build, &version.revision}) {
        std::size_t dot = text.find('.', begin);
        bool is_alone = dot == std::string::npos && begin == 0;
        if (is_alone || !ParsePart(text.substr(begin, dot - begin), *part) || dot == std::string::npos)
            break;
        begin = dot + 1;
    }
    return version;
}

bool BiggerThan(const ClientVersion& a, const ClientVersion& b)
{
    return All(a) > All(b);
}
bool Equals(const ClientVersion& a, const ClientVersion& b)
{
    return All(a) == All(b);
}
bool BiggerThan3(const ClientVersion& a, const ClientVersion& b)
{
    return FirstThree(a) > FirstThree(b);
}
bool Equals3(const ClientVersion& a, const ClientVersion& b)
{
    return FirstThree(a) == FirstThree(b);
}

} // namespace utility::client
