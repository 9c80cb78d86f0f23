/*
 * Checks the messages, first in the small window that drops down from their button and then in the
 * full list that loads page by page. The answers are prepared beforehand, one for each question,
 * and are used up in the order in which they were set. The page numbers in the request log then
 * show how the client went on after a failed and an empty page.
 */
#include "tests/e2e/SignIn.h"

namespace {

constexpr int kPatience = 30000;

// The answer to the next question for messages.
void AnswerWith(e2e::Viewer& viewer, const boost::json::array& results, bool is_end)
{
    // Each call covers one question, so the calls have to be made in the order of the pages.
    const boost::json::object page{{"currentPage", 1}, {"results", results}, {"isEnd", is_end}};
    viewer.service.Spoil(serialize(boost::json::object{{"path", "/user/message"}, {"times", 1}, {"data", page}}));
}

boost::json::object Message(std::uint64_t id, const std::string& day, const std::string& text)
{
    return {{"id", id},        {"isRead", false}, {"createTime", 1}, {"updateTime", 1}, {"createTimeStr", day},
            {"content", text}, {"targetLink", ""}};
}

POINT MiddleOf(const desktop::Element& element)
{
    const RECT place = element.Place();
    return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

} // namespace

TEST_CASE("The newest messages drop down, and all of them come page by page")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    e2e::Client client;
    REQUIRE(viewer.reader.Find("poster", 60000));
    // An answer that is no JSON at all, with an error status, must lead to the button for another
    // try.
    viewer.service.Spoil(R"({"path": "/user/message", "status": 502, "body": "<html>"})");
    viewer.screen.MoveMouse(MiddleOf(viewer.reader.Find("main_message_btn")));
    REQUIRE(viewer.reader.Find("net_refresh", kPatience));
    viewer.service.Clear("weather");
    REQUIRE(viewer.Click("net_refresh"));
    const auto holds = [&](const char* window, std::size_t count) {
        // Waits for the exact number, so a message shown twice fails as well as one left out.
        return e2e::WaitUntil([&] { return viewer.reader.Find(window).FindAll("message").size() == count; }, kPatience);
    };
    REQUIRE(holds("message_tip", 4));

    // The first and the last have one day, and ids that differ only in their high half.
    std::string lines;
    // The text has 11 characters and is repeated 37 times, which makes 407. That is enough to wrap
    // over several lines.
    while (lines.size() < 400)
        lines += "many words ";
    // The third id is 4294967297. Cut to 32 bits it would be 1, the same as the first, and one of
    // the two would be taken for a repetition.
    AnswerWith(viewer, {Message(1, "May", lines), Message(2, "April", "b"), Message(1 + (1ULL << 32), "May", "c")},
               false);
    viewer.service.Spoil(R"({"path": "/user/message", "times": 1, "part": 0})");
    AnswerWith(viewer, {}, false);
    AnswerWith(viewer, {Message(3, "March", "d"), Message(4, "March", "")}, false);
    AnswerWith(viewer, {}, true);
    REQUIRE(viewer.Click("more"));
    REQUIRE(holds("messages", 3));
    const desktop::Element window = viewer.reader.Find("messages");
    const auto texts = window.FindAll("message");
    // The service sent "c" last, but it belongs to May and so stands second, ahead of the message
    // from April.
    CHECK(texts[1].Text() == "c");
    CHECK(e2e::WaitUntil([&] {
        // The long message must take the height of its lines, and the second day must begin below
        // the last message of the first.
        return texts[0].Place().bottom - texts[0].Place().top > 60 &&
               texts[1].Place().bottom < window.FindAll("message_time").at(1).Place().top;
    }));

    CHECK(e2e::WaitUntil(
        [&] { return viewer.screen.Wheel(MiddleOf(window), -1), !window.FindAll("messages_end").empty(); }, kPatience));
    // Three from the first page and one from the third: the message without text is not shown.
    CHECK(holds("messages", 4));
    // The page that did not come was asked for again, and what lies behind the empty one has come.
    std::string pages;
    const boost::json::value requests = boost::json::parse(viewer.service.Control("requests?path=/user/message"));
    for (const boost::json::value& request : requests.as_array()) {
        const std::string text = serialize(request.at("query"));
        pages += text.at(text.find("page=") + 5);
    }
    // Page 1 comes, 2 fails, 2 is asked for again and is empty, 3 has messages, and 4 is the end.
    // Only the end of the log is compared, as the small window has asked before.
    CHECK(pages.ends_with("12234"));

    viewer.screen.Key("Escape");
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("messages", 0); }, kPatience));
}
