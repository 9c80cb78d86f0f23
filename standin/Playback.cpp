#include "standin/Records.h"

#include <algorithm>

#include "standin/Cipher.h"

// What the player asks for.
namespace standin {

namespace json = boost::json;

namespace {

using records::List;

const Title& Asked(const Call& call, long long id)
{
    const Title* title = call.GetCatalogue().Find(id);
    if (!title)
        throw Refusal{"A0404", "There is no such title."};
    return *title;
}

// The first episodes are free, and so is every third film.
bool IsPaid(const Title& title, int episode)
{
    return title.IsFilm() ? title.id % 3 != 0 : episode > 4;
}

bool IsMember(Call& call)
{
    return call.user != 0 && call.Look([](const json::object& user) {
        return user.at("vip").at("expireTime").to_number<std::int64_t>() > Now();
    });
}

bool IsFavourite(Call& call, const Title& title)
{
    return call.user != 0 && call.Look([&](const json::object& user) {
        return user.at("favourites").as_object().contains(std::to_string(title.id));
    });
}

json::object Kind(const Call& call, const Title& title)
{
    return {{"drameName", call.GetCatalogue().Word(title.kind).In(call.language)}, {"drameType", title.kind}};
}

json::array Areas(const Call& call, const Title& title)
{
    return {{{"id", Number(title.area) % 10000}, {"name", call.GetCatalogue().Word(title.area).In(call.language)}}};
}

json::array Definitions()
{
    json::array list;
    for (const Films::Quality& quality : Films::Qualities())
        list.push_back({{"code", quality.code}, {"description", std::to_string(quality.height) + "P"}});
    return list;
}

json::array Subtitles(const Call& call, const Title& title, int episode)
{
    json::array list;
    for (const json::value& language : call.GetCatalogue().People().at("languages").as_array()) {
        const std::string code = json::value_to<std::string>(language.at("code"));
        list.push_back({{"language", language.at("name")},
                        {"languageAbbr", code},
                        {"subtitlingUrl",
                         call.Address("/subtitles/" + title.key + "/" + std::to_string(episode) + "." + code + ".srt")},
                        {"translateType", 0}});
    }
    return list;
}

std::string EpisodeName(const Call& call, const Title& title, int episode)
{
    if (title.IsFilm())
        return title.name.In(call.language);
    return records::Filled(call.GetCatalogue().Word("episode").In(call.language), {std::to_string(episode)});
}

json::array Episodes(const Call& call, const Title& title, bool whole)
{
    json::array list;
    for (int number = 1; number <= title.EpisodeCount(); ++number) {
        json::object episode{{"id", Films::EpisodeId(title, number)},
                             {"seriesNo", number},
                             {"name", EpisodeName(call, title, number)},
                             {"paidMode", IsPaid(title, number) ? 1 : 0}};
        if (whole) {
            episode["vid"] = title.key + "-" + std::to_string(number);
            episode["totalTime"] = Films::Seconds(title, number);
            episode["definitionList"] = Definitions();
            episode["subtitlingList"] = Subtitles(call, title, number);
        }
        list.push_back(std::move(episode));
    }
    return list;
}

json::array Cast(const Call& call, const Title& title)
{
    const json::array& people = call.GetCatalogue().People().at("people").as_array();
    const json::array& roles = call.GetCatalogue().People().at("roles").as_array();
    const auto language = static_cast<std::size_t>(call.language);
    const unsigned first = Number(title.key);
    json::array cast;
    for (unsigned i = 0; i < 6; ++i) {
        const std::size_t who = (first + i * 4) % people.size();
        const json::value& person = people[who];
        cast.push_back(
            {{"starId", 301 + who},
             {"image", call.Address("/pictures/" + json::value_to<std::string>(person.at("face")) + "/face.png")},
             {"localName", person.at("name").at(language)},
             {"roleName", roles[(first / 7 + i * 5) % roles.size()].at(language)}});
    }
    return cast;
}

json::object Described(const Call& call, const Title& title)
{
    json::object record{{"id", std::to_string(title.id)},
                        {"category", title.Category()},
                        {"name", title.name.In(call.language)},
                        {"coverHorizontalUrl", records::Cover(call, title)},
                        {"coverVerticalUrl", records::Poster(call, title)},
                        {"drameTypeVo", Kind(call, title)}};
    records::AddState(call, title, record);
    return record;
}

json::value Detail(Call& call)
{
    const Title& title = Asked(call, call.NumberParameter("id"));
    json::object detail = Described(call, title);
    detail["introduction"] = title.about.In(call.language);
    detail["episodeCount"] = title.EpisodeCount();
    detail["score"] = title.score;
    detail["seriesNo"] = title.season;
    detail["year"] = title.year;
    detail["collect"] = IsFavourite(call, title);
    detail["reserved"] = records::IsReserved(call, title);
    detail["reserveNum"] = records::Grouped(records::Waiting(title) + records::IsReserved(call, title));
    detail["updateInfo"] = {{"updateStatus", title.IsComing()                                ? 1
                                             : title.IsFilm() || title.out == title.episodes ? 4
                                                                                             : 2}};
    detail["starList"] = Cast(call, title);
    detail["tagList"] = records::Tags(call, title);
    detail["areaList"] = Areas(call, title);
    detail["episodeVo"] = Episodes(call, title, true);
    detail["likeList"] = List(call.GetCatalogue().Related(title, 12), [&](const Title& other) {
        json::object like = Described(call, other);
        like["introduction"] = other.about.In(call.language);
        like["score"] = other.score;
        like["year"] = other.year;
        like["collect"] = IsFavourite(call, other);
        like["rankInfo"] = records::Rank(call, other);
        like["tagList"] = records::Tags(call, other);
        like["areaList"] = Areas(call, other);
        return like;
    });
    const std::vector<const Title*> seasons = call.GetCatalogue().Seasons(title);
    detail["refList"] = seasons.size() < 2 ? json::array() : List(seasons, [&](const Title& season) {
        json::object other = Described(call, season);
        other["seriesNo"] = season.season;
        other["seriesName"] =
            records::Filled(call.GetCatalogue().Word("season").In(call.language), {std::to_string(season.season)});
        other["subType"] = season.kind;
        other["websiteParam"] = season.key;
        return other;
    });
    return detail;
}

// In the form that is wished.
std::string FilmAddress(const Call& call, const Title& title, int episode, const std::string& quality)
{
    const json::value form = call.service.Wish("films");
    return call.service.GetFilms().Address(call.service.Host(), title, episode, quality,
                                           form.is_string() ? json::value_to<std::string>(form) : "mkv");
}

json::value SimplePlayInfo(Call& call)
{
    const Title& title = Asked(call, call.NumberParameter("id"));
    const int seconds = Films::Seconds(title, 1);
    return {{"playUrl", FilmAddress(call, title, 1, "QUIBO_SD")},
            {"totalDuration", seconds},
            {"tryDuration", IsPaid(title, 1) && !IsMember(call) ? Films::kTrialSeconds : 0}};
}

json::value PlayInfo(Call& call)
{
    const Title& title = Asked(call, call.NumberParameter("contentId"));
    const int episode = Films::EpisodeNumber(title, call.NumberParameter("episodeId"));
    if (episode < 1 || episode > title.EpisodeCount())
        throw Refusal{"A0404", "There is no such episode."};
    const Films::Quality& quality = Films::FindQuality(call.request.Parameter("definition"));
    const int seconds = Films::Seconds(title, episode);
    const bool trial = IsPaid(title, episode) && !IsMember(call);
    return {{"currentDefinition", quality.code},
            {"episodeId", std::to_string(Films::EpisodeId(title, episode))},
            {"mediaUrl", FilmAddress(call, title, episode, quality.code)},
            {"totalDuration", seconds},
            {"freeDuration", trial ? Films::kTrialSeconds : seconds},
            {"businessType", 9},
            {"markList",
             {{{"markStarTimeIndex", 5}, {"markEndTimeIndex", 20}, {"markType", 0}},
              {{"markStarTimeIndex", seconds - 20}, {"markEndTimeIndex", seconds}, {"markType", 1}}}}};
}

json::value EpisodeList(Call& call)
{
    return Episodes(call, Asked(call, call.NumberParameter("id")), false);
}

json::object Recommended(const Call& call, const Title& title)
{
    json::object record{{"contentId", std::to_string(title.id)},
                        {"category", title.Category()},
                        {"contentTitle", title.name.In(call.language)},
                        {"verticalUrl", records::Poster(call, title)},
                        {"horizontalUrl", records::Cover(call, title)},
                        {"rankInfo", records::Rank(call, title)},
                        {"score", title.score},
                        {"introduction", title.about.In(call.language)},
                        {"year", title.year},
                        {"tagList", records::TagNames(call, title)}};
    records::AddState(call, title, record);
    return record;
}

json::value LikeList(Call& call)
{
    const std::size_t most = static_cast<std::size_t>(std::clamp<std::int64_t>(call.Number("size"), 1, 50));
    return List(call.GetCatalogue().Related(Asked(call, call.Number("contentId")), most),
                [&](const Title& title) { return Recommended(call, title); });
}

json::value FollowingLikeList(Call& call)
{
    json::array lists;
    const json::value* asked = call.body.is_object() ? call.body.as_object().if_contains("contentVo") : nullptr;
    if (!asked || !asked->is_array())
        return lists;
    for (const json::value& entry : asked->as_array()) {
        const Title& title = Asked(call, std::atoll(json::value_to<std::string>(entry.at("contentId")).c_str()));
        lists.push_back({{"contentId", std::to_string(title.id)},
                         {"category", title.Category()},
                         {"name", title.name.In(call.language)},
                         {"cnName", title.name.In(Language::Chinese)},
                         {"likeContentVOList", List(call.GetCatalogue().Related(title, 12),
                                                    [&](const Title& other) { return Recommended(call, other); })}});
    }
    return lists;
}

json::value LiveComments(Call& call)
{
    const Title& title = Asked(call, call.NumberParameter("dramaId"));
    const int episode = std::max(1, Films::EpisodeNumber(title, call.NumberParameter("typeId")));
    return {{"danmuList", call.GetCatalogue().Comments(title, episode, Films::Seconds(title, episode),
                                                       call.request.Parameter("choiceDanmu") == "1" ? 30 : 120)}};
}

// The address of an episode to keep, sealed for this one answer.
json::value Download(Call& call)
{
    const Title& title = Asked(call, call.NumberParameter("seasonId"));
    const int episode = Films::EpisodeNumber(title, call.NumberParameter("episodeSid"));
    if (episode < 1 || episode > title.EpisodeCount())
        throw Refusal{"A0404", "There is no such episode."};
    if (!IsMember(call))
        throw Refusal{"A0301", "Downloads are for members."};
    Films& films = call.service.GetFilms();
    const Films::Quality& quality = Films::FindQuality(call.request.Parameter("quality"));
    const std::string sign = cipher::ToHex(cipher::RandomBytes(16));
    const std::string address = films.Address(call.service.Host(), title, episode, quality.code);
    return {{"m3u8",
             {{"url", cipher::ToBase64(cipher::Aes(sign.substr(4, 16), address, Keys::DownloadAddressVector()))},
              {"currentQuality", quality.code},
              {"size", std::to_string(films.Size(title, episode, quality))},
              {"mediaId", Films::EpisodeId(title, episode)},
              {"ptype", "mkv"}}},
            {"newSign", sign}};
}

constexpr Endpoint kEndpoints[] = {
    {"GET", "/cms/pc/movieDrama/get", Detail, Proof::Common, "00000", true},
    {"GET", "/cms/pc/movieDrama/getSimplePlayInfo", SimplePlayInfo, Proof::Common, "00000", true},
    {"GET", "/media/pc/getPlayInfo", PlayInfo, Proof::Common, "00000", true},
    {"GET", "/cms/pc/movieDrama/queryEpisodeList", EpisodeList},
    {"POST", "/cms/pc/movieDrama/likeList", LikeList},
    {"POST", "/cms/pc/movieDrama/bingeWatchingLikeList", FollowingLikeList},
    {"GET", "/danmu/5.1-version/realTimeList", LiveComments, Proof::None, "0000"},
    {"GET", "/app/drama/download", Download, Proof::Download, "0000"},
};

} // namespace

std::span<const Endpoint> PlaybackEndpoints()
{
    return kEndpoints;
}

} // namespace standin
