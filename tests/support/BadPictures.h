#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <type_traits>
#include <vector>

// What a server may send in place of a picture. Most are small, and do harm to who decodes them.
namespace bad_pictures {

struct File {
    std::string name;
    std::string bytes;
};

template <class Number>
std::string Bytes(Number number, std::endian order)
{
    std::string bytes(sizeof number, '\0');
    std::memcpy(bytes.data(), &number, sizeof number);
    return order == std::endian::native ? bytes : std::string(bytes.rbegin(), bytes.rend());
}

inline std::string Repeated(const std::string& text, int times)
{
    std::string all;
    while (times-- > 0)
        all += text;
    return all;
}

inline std::string Drawing(const std::string& filter)
{
    return R"(<svg xmlns="http://www.w3.org/2000/svg" width="400" height="600"><filter id="f">)" + filter +
           R"(</filter><rect width="400" height="600" filter="url(#f) "/></svg>)";
}

// Grey, and nearly without data, however large it is and however often it is gone over.
inline std::string Jpeg(std::uint16_t side, int passes)
{
    const auto segment = [](char marker, const std::string& data) {
        return "\xFF" + (marker + Bytes(static_cast<std::uint16_t>(data.size() + 2), std::endian::big)) + data;
    };
    const auto codes = [&](char table, char symbol) {
        return segment('\xC4', table + ("\1" + std::string(15, '\0')) + symbol);
    };
    const std::string size = Bytes(side, std::endian::big);
    return "\xFF\xD8" + segment('\xDB', '\0' + std::string(64, '\1')) +
           segment('\xC2', '\x08' + size + size + std::string("\1\1\x11\0", 4)) + codes('\0', '\0') +
           codes('\x10', '\xE0') + segment('\xDA', std::string("\1\1\0\0\0\0", 6)) +
           Repeated(segment('\xDA', std::string("\1\1\0\1\x3F\0", 6)), passes - 1) + "\xFF\xD9";
}

// Whoever takes a marker without a length for one with a length finds another size in it.
inline std::string LyingJpeg(std::uint16_t side)
{
    std::string bytes = Jpeg(side, 1).insert(2, "\xFF\xD0");
    bytes.resize(6 + 0xFFDB - 2);
    return bytes + "\xFF\xC0" + std::string("\0\x0B\x08\0\x10\0\x10\1\1\x11\0", 11);
}

inline std::string MovingWebp(std::uint16_t side, int frames)
{
    const auto chunk = [](const char* name, const std::string& data) {
        return name + Bytes(static_cast<std::uint32_t>(data.size()), std::endian::little) + data;
    };
    const std::uint32_t last = side - 1U;
    const std::string size =
        (Bytes(last, std::endian::little).substr(0, 3) + Bytes(last, std::endian::little)).substr(0, 6);
    // One colour, which needs no bit for a pixel.
    const std::string picture = "\x2F" + Bytes(last | last << 14, std::endian::little) + std::string("\x88\x88\x08", 3);
    const std::string frame =
        chunk("ANMF", std::string(6, '\0') + size + std::string(4, '\0') + chunk("VP8L", picture));
    return chunk("RIFF", "WEBP" + chunk("VP8X", std::string("\2\0\0\0", 4) + size) +
                             chunk("ANIM", std::string(6, '\0')) + Repeated(frame, frames));
}

inline std::vector<File> All()
{
    const std::string ends_the_process =
        Drawing(R"(<feConvolveMatrix order="21" kernelMatrix=")" + Repeated("1 ", 21 * 21) + R"("/>)");
    const std::string never_ends = Drawing(R"(<feTurbulence baseFrequency="0.01" numOctaves="1000000"/>)");
    return {
        {"ends-the-process.jpg", ends_the_process},
        {"ends-the-process.svg", ends_the_process},
        {"never-ends.jpg", never_ends},
        {"never-ends.svg", never_ends},
        {"lies-about-its-size.jpg", LyingJpeg(20'000)},
        {"many-passes.jpg", Jpeg(7'000, 60'000)},
        {"moving.webp", MovingWebp(3'000, 200)},
        {"page.png", "<html>Please wait</html>"},
        {"empty.png", ""},
    };
}

} // namespace bad_pictures
