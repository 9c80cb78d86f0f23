/*
 * Answers what clients fetch by plain address. AnswerFile chooses by the beginning of the path and
 * fills the answer from pictures, films, the update package, the files folder or catalogue texts;
 * what it does not know goes on to AnswerPage. That one carries out payments and scanned sign-ins
 * before it shows a small HTML page. Most answers carry their whole body, while films carry a
 * content object that produces bytes when it is read.
 */
#include <algorithm>

#include "standin/Accounts.h"
#include "standin/Cipher.h"
#include "standin/Service.h"

// Pictures, films, subtitles, bullet comments, and the pages that a browser or a phone opens.
namespace standin {

namespace json = boost::json;

namespace {

Answer Plain(int status, const std::string& text)
{
    Answer answer;
    answer.status = status;
    answer.type = "text/plain;charset=UTF-8";
    answer.body = text;
    return answer;
}

Answer NotFound()
{
    return Plain(404, "not found");
}

void AddTag(Answer& answer, const std::string& of)
{
    // The tag is a hash of the given text, so the same text gets the same tag after a restart too.
    // The quotes belong to the value in HTTP.
    answer.headers.emplace_back("ETag", "\"" + cipher::ToHex(cipher::Md5(of)) + "\"");
}

std::string SafeHtml(const std::string& text)
{
    std::string safe;
    for (const char letter : text) {
        // Replaces the letter by its character number: "a<b" becomes "a&#60;b".
        if (letter == '<' || letter == '&' || letter == '"')
            safe += "&#" + std::to_string(static_cast<int>(letter)) + ";";
        else
            safe += letter;
    }
    return safe;
}

// Title and text are escaped here, so callers pass plain text; markup in them would be shown as
// letters.
Answer Page(const std::string& title, const std::string& text)
{
    Answer answer;
    answer.type = "text/html;charset=UTF-8";
    answer.body = "<!doctype html><meta name=viewport content='width=device-width'><title>Vemo</title>"
                  "<style>body{background:#141516;color:#ffffffd9;font:16px/1.4 'Noto Sans',sans-serif;display:grid;"
                  "place-content:center;height:100vh;margin:0;text-align:center}h1{font-size:24px}a{color:#3DDBC4}"
                  "</style><div><h1>" +
                  SafeHtml(title) + "</h1><p>" + SafeHtml(text) + "</p></div>";
    return answer;
}

} // namespace

Answer Service::AnswerFile(const Request& request)
{
    if (request.method != "GET" && request.method != "HEAD")
        return NotFound();
    Answer answer;
    const auto below = [&](const std::string& folder) {
        // Gives an empty name both when the path lies elsewhere and when nothing follows the
        // folder, so one test covers both.
        return request.path.starts_with(folder) ? request.path.substr(folder.size()) : std::string();
    };

    if (const std::string name = below("/pictures/"); !name.empty()) {
        std::optional<Pictures::Picture> picture = pictures_.Get(name, request.query);
        if (!picture)
            return NotFound();
        answer.type = picture->type;
        answer.body = std::move(picture->bytes);
        // Hashes answer.body, because picture->bytes has just been moved away.
        AddTag(answer, answer.body);
        return answer;
    }
    if (const std::string name = below("/films/"); !name.empty()) {
        // Addresses from before a moment that the control path sets are no longer good.
        const json::value expired = Wish("expired");
        // "t" is the time that Films::Address put into the address. An address without it reads as
        // 0 and so is older than any positive moment; without an integer wish nothing expires.
        if (expired.is_int64() && std::atoll(request.Parameter("t").c_str()) < expired.as_int64())
            return Plain(403, "expired");
        answer.content = films_.Open(name, request.parameters);
        if (!answer.content)
            return NotFound();
        // Open accepts three forms, so what is neither .mkv nor .ts is the .m3u8 list.
        answer.type = name.ends_with(".mkv")  ? "video/x-matroska"
                      : name.ends_with(".ts") ? "video/mp2t"
                                              : "application/vnd.apple.mpegurl";
        // Made from the name and not from the bytes, as hashing a film would mean rendering the
        // whole of it.
        AddTag(answer, name + request.Parameter("first"));
        return answer;
    }
    if (const std::string name = below("/updates/"); name == "vemo-update.run" || name == "vemo-update.run.sig") {
        const std::string package = "#!/bin/sh\n# The stand-in's update changes nothing.\ndate >> \"$0.ran\"\n";
        answer.type = "application/octet-stream";
        // The signature covers the very text that the other address serves, so both requests must
        // build the package alike.
        answer.body = name.ends_with(".sig") ? keys_.SignPackage(package) : package;
        return answer;
    }
    if (const std::string name = below("/files/"); !name.empty()) {
        if (name.find("..") != std::string::npos || !std::filesystem::is_regular_file(files_ / name))
            return NotFound();
        answer.type = "application/octet-stream";
        answer.body = ReadWhole(files_ / name);
        AddTag(answer, answer.body);
        return answer;
    }

    // /subtitles/KEY/EPISODE.LANGUAGE.srt and /danmu/ALBUM/EPISODE.json or .simplified.json
    for (const char* folder : {"/subtitles/", "/danmu/"}) {
        const std::string name = below(folder);
        const std::size_t slash = name.find('/');
        // The dot is looked for after the slash, so "KEY/3.en.srt" is cut before "en.srt" even if
        // the key has dots. Without a slash the search starts at the end, finds nothing, and the
        // path goes on to AnswerPage.
        const std::size_t dot = name.find('.', slash == std::string::npos ? name.size() : slash);
        if (dot == std::string::npos)
            continue;
        const std::string whose = name.substr(0, slash);
        const auto title = std::ranges::find_if(
            catalogue_.Titles(), [&](const Title& one) { return one.key == whose || std::to_string(one.id) == whose; });
        if (title == catalogue_.Titles().end())
            return NotFound();
        // atoi stops at the dot. The remainder lets the address name an episode by its number or
        // by its full id: 5012003 % 1000 is 3, and 3 stays 3.
        const int episode = std::atoi(name.c_str() + slash + 1) % 1000;
        const int seconds = Films::Seconds(*title, episode);
        // "json" or "simplified.json" for bullet comments; "en.srt" for subtitles, from which the
        // part before the next dot is taken as the language.
        const std::string rest = name.substr(dot + 1);
        if (std::string(folder) == "/danmu/")
            answer.body = json::serialize(
                catalogue_.Comments(*title, episode, seconds, rest.starts_with("simplified") ? 30 : 120));
        else
            answer.body = catalogue_.Subtitles(*title, episode, seconds, rest.substr(0, rest.find('.')));
        // Serialized JSON has at least its brackets, so this concerns subtitles.
        if (answer.body.empty())
            return NotFound();
        AddTag(answer, answer.body);
        return answer;
    }
    return AnswerPage(request);
}

Answer Service::AnswerPage(const Request& request)
{
    if (request.path == "/pc-pay-portlet") {
        const bool succeeds = request.Parameter("fail").empty();
        // Opening the address is the payment itself: Pay runs before a page is chosen. Any
        // non-empty "fail" makes it a failed one, and an empty "late" is read as 0.
        if (!Pay(*this, request.Parameter("orderSn"), succeeds, std::atoi(request.Parameter("late").c_str())))
            return Page("Unknown order", "There is no order with this number.");
        if (!succeeds)
            return Page("Not paid", "The payment has failed. You can try it again.");
        return Page("Paid", "Thank you. You can go back to Vemo; this page can be closed.");
    }
    if (request.path == "/scan") {
        // Whoever opens the code's address signs in, as the account that it names or the first one.
        const bool granted = store_.Change([&](json::object& state) {
            json::value* scan = state.at("scans").as_object().if_contains(request.Parameter("key"));
            const std::string email = request.Parameter("email");
            const std::uint64_t user = accounts::FindByEmail(
                state, email.empty() ? json::value_to<std::string>(catalogue_.Accounts().front().at("email")) : email);
            // An unknown key, an unknown account and a code past its time get the same page. The
            // pointer is tested first, as the time is read through it.
            if (!scan || !user || scan->at("until").as_int64() < Now())
                return false;
            scan->at("user") = user;
            return true;
        });
        return granted ? Page("Signed in", "Vemo on your computer goes on by itself.")
                       : Page("This code has expired", "Ask for a new one in Vemo's sign-in window.");
    }
    const std::pair<const char*, const char*> others[] = {
        {"/win-feedback", "Help and feedback"},
        {"/download", "Vemo for your phone"},
        {"/in/art/agreement-pcvemo", "Terms of use"},
        {"/in/art/privacy-pcvemo", "Privacy"},
        {"/in/art/PCvemorechargeservice-agreement", "Membership terms"},
    };
    // Paths are compared whole, so anything longer or shorter falls through to the 404 at the end.
    for (const auto& [path, title] : others)
        if (request.path == path)
            return Page(title, "The operator's page would stand here.");
    if (request.path == "/")
        return Page("Vemo stand-in", "This service stands in for the operator's. Start Vemo to see it.");
    return NotFound();
}

} // namespace standin
