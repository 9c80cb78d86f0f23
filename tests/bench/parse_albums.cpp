/*
 * Times how long the parser takes for one large answer of the service. The answer is put together
 * once as JSON text and parsed 200 times; each result is checked, and the middle time is printed.
 * A wrong result ends the program with 1 and prints nothing.
 */
#include "ZQClient/data/channel/ChannelPageStruct.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

// A channel page of 15 rows with 20 albums each, as the service sends them.
static std::string MakeAnswer()
{
    std::string sections;
    for (int section = 0; section < 15; ++section) {
        std::string albums;
        for (int album = 0; album < 20; ++album) {
            // Steps of 100 keep the 20 albums of each section apart: section 3, album 7 ends in
            // 307. Numbers this long need all of a 64-bit integer's range and would lose digits in
            // a double.
            const std::string id = std::to_string(1800000000000000000 + section * 100 + album);
            if (album)
                albums += ',';
            // The title goes beyond ASCII, and lists and objects are nested, so the parser meets
            // more than plain fields.
            albums += R"({"id":)" + id + R"(,"category":1,"contentType":"MOVIE","title":"Долгая дорога домой )" + id +
                      R"(","imageUrl":"https://images.example/poster/2024/)" + id +
                      R"(.jpg","jumpType":"NATIVE","jumpAddress":"https://service.example/detail?id=)" + id +
                      R"(&type=1","year":2024,"releaseTime":2024,"introduction":"A fisherman comes home after ten )"
                      R"(years and finds another family in his house. What he has to say nobody wants to hear.",)"
                      R"("tagList":["Drama","Family","Sea"],"rankInfo":{"rankType":1,"rankDesc":"Top 10"},"score":8.7,)"
                      R"("resourceStatus":2,"resourceNum":24,"cornerInfoList":[{"id":1,"name":"VIP","sort":1},)"
                      R"({"id":2,"name":"New","sort":2}],"reserveNum":"","onlineTime":"","reserved":false,)"
                      R"("coverHorizontalUrl":"https://images.example/wide/2024/)" +
                      id + R"(.jpg"})";
        }
        if (section)
            sections += ',';
        sections += R"({"homeSectionId":)" + std::to_string(section) +
                    R"(,"homeSectionName":"New","cnName":"新","homeSectionType":"SINGLE_ALBUM",)"
                    R"("bannerProportion":1.5,"recommendContentVOList":[)" +
                    albums + "]}";
    }
    return R"({"code":"00000","msg":"","data":{"page":0,"recommendItems":[)" + sections + "]}}";
}

int main()
{
    const std::string answer = MakeAnswer();
    std::vector<double> times;
    for (int i = 0; i < 200; ++i) {
        const auto start = std::chrono::steady_clock::now();
        const auto page = channel::page_parser::Parse(answer).value();
        times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
        // Checked after the clock has stopped, so it costs the measurement nothing. The last album
        // of the last section shows that the parser got to the end.
        if (page.recommendItems.size() != 15 || page.recommendItems.back().recommendContentVOList.back().id == 0)
            return 1;
    }
    // Puts only the element at 100 in its sorted place, which is all that the middle value needs.
    std::ranges::nth_element(times, times.begin() + 100);
    std::printf("parse_300_albums_ms %.2f ms\n", times[100]);
}
