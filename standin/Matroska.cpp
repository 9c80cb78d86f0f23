/*
 * Builds the parts of a Matroska file as byte strings from nested elements, each an id, a size and
 * its content. Head writes the beginning, with an index and a total size that count on clusters
 * nobody has made yet, each at a fixed distance from the last. That holds only if every result of
 * Cluster is brought to exactly "place" bytes, for which Filler makes the padding.
 */
#include "standin/Matroska.h"

#include <bit>

namespace standin::matroska {

namespace {

// Writes the lowest "bytes" bytes, highest first: 0x1234 in two bytes gives 12 34, and 5 gives 00
// 05. Higher bits are dropped.
std::string Number(std::uint64_t number, int bytes)
{
    std::string text;
    for (int shift = (bytes - 1) * 8; shift >= 0; shift -= 8)
        text += static_cast<char>(number >> shift);
    return text;
}

// Sizes and numbers always take eight bytes, so that a head's length does not depend on what it says.
std::string Size(std::uint64_t size)
{
    // The leading 01 marks a size of eight bytes, of which seven carry the value: 3 becomes 01 00
    // 00 00 00 00 00 03.
    return "\x01" + Number(size, 7);
}

std::string Element(std::uint32_t id, const std::string& content)
{
    // An id already contains its own length mark, so it is written in just the bytes it fills:
    // 0x42F7 has 15 bits and takes (15 + 7) / 8 = 2 bytes.
    return Number(id, (std::bit_width(id) + 7) / 8) + Size(content.size()) + content;
}

// A plain int would suit this form and the one for double equally well and not compile, so callers
// spell the type out.
std::string Element(std::uint32_t id, std::uint64_t number)
{
    return Element(id, Number(number, 8));
}

std::string Element(std::uint32_t id, double number)
{
    return Element(id, std::bit_cast<std::uint64_t>(number));
}

} // namespace

std::string Head(const Tracks& tracks, int clusters, int milliseconds, std::uint64_t place)
{
    const std::string start =
        Element(0x1A45DFA3, Element(0x4286, std::uint64_t{1}) + Element(0x42F7, std::uint64_t{1}) +
                                Element(0x42F2, std::uint64_t{4}) + Element(0x42F3, std::uint64_t{8}) +
                                Element(0x4282, std::string("matroska")) + Element(0x4287, std::uint64_t{4}) +
                                Element(0x4285, std::uint64_t{2}));
    // The scale of 1000000 nanoseconds makes a millisecond the unit of the duration here and of
    // the times in the index and the clusters. Three clusters of 3200 give a duration of 9600.
    const std::string info = Element(0x1549A966, Element(0x2AD7B1, std::uint64_t{1000000}) +
                                                     Element(0x4489, static_cast<double>(clusters) * milliseconds) +
                                                     Element(0x4D80, std::string("vemo-standin")) +
                                                     Element(0x5741, std::string("vemo-standin")));
    const auto track = [](std::uint64_t number, std::uint64_t kind, const char* codec, const std::string& decoder,
                          const std::string& more) {
        return Element(0xAE, Element(0xD7, number) + Element(0x73C5, number) + Element(0x83, kind) +
                                 Element(0x9C, std::uint64_t{0}) + Element(0x22B59C, std::string("und")) +
                                 Element(0x86, std::string(codec)) + Element(0x63A2, decoder) + more);
    };
    const std::string list =
        Element(0x1654AE6B, track(1, 1, "V_MPEG4/ISO/AVC", tracks.pictureDecoder,
                                  Element(0x23E383, static_cast<std::uint64_t>(tracks.frameNanoseconds)) +
                                      Element(0xE0, Element(0xB0, static_cast<std::uint64_t>(tracks.width)) +
                                                        Element(0xBA, static_cast<std::uint64_t>(tracks.height)))) +
                                track(2, 2, "A_AAC", tracks.soundDecoder,
                                      Element(0xE1, Element(0xB5, static_cast<double>(tracks.samplesPerSecond)) +
                                                        Element(0x9F, std::uint64_t{1}))));

    // The index stands before what it points to: its places follow from its own length, which never changes.
    const auto index = [&](std::uint64_t first) {
        std::string points;
        for (int i = 0; i < clusters; ++i)
            points +=
                Element(0xBB, Element(0xB3, static_cast<std::uint64_t>(i) * milliseconds) +
                                  Element(0xB7, Element(0xF7, std::uint64_t{1}) + Element(0xF1, first + i * place)));
        return Element(0x1C53BB6B, points);
    };
    // The index is built once only to measure it. Its places are counted from the start of the
    // segment's content, so cluster 2 lies at before + 2 * place.
    const std::uint64_t before = info.size() + list.size() + index(0).size();
    // The segment's id and size are written by hand, as Element would need the whole content. The
    // size includes the clusters that are to follow.
    return start + Number(0x18538067, 4) + Size(before + clusters * place) + info + list + index(before);
}

std::string Cluster(std::int64_t time, const std::vector<Frame>& frames)
{
    std::string content = Element(0xE7, static_cast<std::uint64_t>(time));
    // A block holds the track with its length mark (0x81 for track 1), two bytes of time, the
    // flags and the frame. Readers take that time as signed and relative to the cluster's, so it
    // must lie between -32768 and 32767 milliseconds.
    for (const Frame& frame : frames)
        content +=
            Element(0xA3, static_cast<char>(0x80 | frame.track) + Number(static_cast<std::uint64_t>(frame.time), 2) +
                              (frame.key ? '\x80' : '\0') + frame.bytes);
    return Element(0x1F43B675, content);
}

// Makes an element that players skip, "size" bytes long in all. Its id and size take 9 of them, so
// 100 leaves 91 zeros, and "size" must be at least 9.
std::string Filler(std::uint64_t size)
{
    return "\xEC" + Size(size - 9) + std::string(size - 9, '\0');
}

} // namespace standin::matroska
