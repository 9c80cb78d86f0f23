#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the request methods of CDataCenter take and hand back beside plain values.

// The episode of an offline download. Only the first five are sent; the rest comes back with the answer.
struct DramaDownloadParams {
    std::string seasonId;
    std::string episodeId;
    std::string quality; // code of the definition
    bool hsdrOpen = false;
    int subtitle = 0;

    std::string title;
    std::string cover;
    int sort = 0;
};

// The filters that the viewer chose on the category page. Written with data::ToJson.
struct CategoryFilterQuery {
    std::string area;
    std::string category;
    std::string clientType;
    std::vector<int> crTagIds;
    std::vector<int> invisibleTagIds;
    std::string from;
    std::string order;
    std::string params;
    std::string sort; // of the last title shown; empty for the first page
    std::string year;
    int size = 0;
    int subtitles = 0;
};

namespace dc {

// Written with data::ToJson.
struct SearchWithKeyWordRequest {
    std::string from;
    std::string searchKeyWord;
    int size = 0;
    std::string sort; // of the last result shown; empty for the first page
};

// The addresses of one distribution channel.
struct DomainInfo {
    std::string clientType; // the channel
    std::string i;          // API host
    int all = 0;
    std::string a;
    std::string s; // address of the web site
    std::uint64_t v = 0;
    std::string w;
    std::vector<std::string> n;
    std::vector<int> auditCodes;
};

// Empty when anything in the text is wrong.
std::vector<DomainInfo> ParseDomainInfoArray(const std::string& text);

} // namespace dc
