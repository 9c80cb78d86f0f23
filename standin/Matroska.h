#pragma once

#include <cstdint>
#include <string>
#include <vector>

// As much of the Matroska format as a film with one picture and one sound track needs.
namespace standin::matroska {

struct Frame {
    int track = 1;
    int time = 0; // milliseconds from the start of the cluster
    bool key = true;
    std::string bytes;
};

struct Tracks {
    int width = 0;
    int height = 0;
    int frameNanoseconds = 0;
    std::string pictureDecoder; // the AVC configuration record
    int samplesPerSecond = 0;
    std::string soundDecoder; // the AAC configuration
};

// All before the first cluster, when every cluster has a place of "place" bytes and lasts "milliseconds".
std::string Head(const Tracks& tracks, int clusters, int milliseconds, std::uint64_t place);

std::string Cluster(std::int64_t time, const std::vector<Frame>& frames);

// An element of exactly "size" bytes that says nothing; "size" is at least 9.
std::string Filler(std::uint64_t size);

} // namespace standin::matroska
