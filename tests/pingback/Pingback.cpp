/*
 * Checks what the event reports contain, from the fields of single records to whole events that
 * reach a LogSink over TLS. Service writes the config file that names the sink and then starts the
 * posting thread. Events pass through that thread into a waiting pack and from there to the sink,
 * where the test reads them back as JSON. To see them all, a test drains the thread, shuts the
 * posting down so that the pack is sent, and then waits for the logs.
 */
#include "LogSink.h"

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/pingback/PostLog.h"
#include "platform/nbase/WorkerThreads.h"

#include <doctest/doctest.h>

#include <future>

namespace {

using namespace std::literals;

// The service that this process's service.json names, over TLS, and the thread that posts to it.
class Service {
public:
    Service()
        : certificate_(Certificate::Make("IP:127.0.0.1", &TrustedAuthority())),
          sink(&certificate_),
          thread_(uthread::PINGBACK)
    {
        // The address is known only once the sink runs, so the file is written here, before the
        // thread starts. XDG_CONFIG_HOME must be set and its folder vemo must exist, as nothing
        // here makes them.
        const auto file = std::filesystem::path(std::getenv("XDG_CONFIG_HOME")) / "vemo" / "service.json";
        std::ofstream(file) << R"({"certificate_file":"ca.pem","cloud_log":{"address":")" << sink.Address()
                            << R"(","access_key_id":"id","access_key_secret":"secret"}})";
        thread_.Start();
    }
    ~Service() { thread_.Stop(); }

    // Returns when everything posted so far waits to be sent.
    void Drain()
    {
        // Relies on the thread running its tasks in order: when this one runs, those posted before
        // it are done. The wait also keeps the promise alive until the task has used it.
        std::promise<void> done;
        nbase::PostTaskToThread(uthread::PINGBACK, [&] { done.set_value(); });
        done.get_future().wait();
    }

private:
    // Stands before sink because members are made in this order and the sink gets a pointer to it.
    Certificate certificate_;

public:
    LogSink sink;

private:
    uthread::CCustomThread thread_;
};

// A missing field gives "-", which tells it from an empty one. A value that is not a string
// throws.
std::string TextOf(const boost::json::object& log, const char* key)
{
    const boost::json::value* value = log.if_contains(key);
    return value ? std::string(value->as_string()) : "-";
}

} // namespace

TEST_CASE("each record writes all its fields and overwrites none")
{
    using namespace pingback;
    // Two fields written under the same key would count once, so a total that is too small also
    // reveals an overwritten field.
    const auto count = [](auto write, const auto& event) {
        FieldMap map;
        write(map, event);
        return map.size();
    };
    CHECK(count(WriteContentClickFields, PingbackContentClickEvent()) == 19);
    CHECK(count(WriteErrorFields, PingbackErrorsEvent()) == 39);
    CHECK(count(WriteVideoPlayFields, PingbackVideoPlayEvent()) == 47);
    VideoPlayProcessEvent process;
    CHECK(count(WriteVideoPlayProcessFields, process) == 33);
    // This field is written only when there is something to tell, hence 34 instead of 33.
    process.stuckTime = 1;
    CHECK(count(WriteVideoPlayProcessFields, process) == 34);

    // What the map holds already wins over the record's own value.
    FieldMap map{{"UM_Key_EventName", "mine"}};
    WritePageViewFields(map, PingbackPageEvent(PINGBACK_PAGE_LEAVE));
    CHECK(map["UM_Key_EventName"] == "mine");
}

TEST_CASE("events reach the service, and posting may go on while it ends")
{
    Service service;
    PingbackModularClickEvent click;
    click.buttonName = "play";
    pingback::SendButtonClick(click);
    auto logs = service.sink.WaitForLogs(1);
    REQUIRE(logs.size() == 1);
    CHECK(TextOf(logs[0], "UM_Key_EventName") == "UM_Event_ModularClick");
    CHECK(TextOf(logs[0], "UM_Key_ButtonName") == "play");
    CHECK(TextOf(logs[0], "UM_Key_UserType") == "未登录用户");

    channel::DramaDetailStruct detail;
    detail.category = 1;
    detail.tagList = {{3, ""}, {4, ""}};
    detail.episodeVo.resize(2);
    detail.episodeVo[1].id = "7";
    // The first play names episode 7 and so gets number 12 from here. The second names 8, which is
    // not in the list, and is reported as number 1.
    detail.episodeVo[1].seriesNo = 12;
    PlayerPlayInfo play;
    play.definitions = {{"QUIBO_HD", "720P", false}};
    play.record.definition = "QUIBO_HD";
    play.record.episodeId = "7";
    play.record.source = {"home", "5", "new", "", "row", ""};
    // One second below the hour gives 59:59; the full hour below gives 1:00:00, with the hours
    // added.
    play.record.startMs = 3599000;
    // 50 of 200 makes the 25% expected below. The second play has a length of 0, which must give
    // 0% and not a division by zero, and its speed of 0 is reported as 1.
    pingback::SendVideoPlay(detail, play, 200, 50, 1.5f);
    play.record.startMs = 3600000;
    play.record.episodeId = "8";
    pingback::SendVideoPlay(detail, play, 0, 50, 0);
    pingback::SendPlayErrors(3, detail, play.record, "type", "a b");
    // The events must have left the posting thread before the shutdown, which sends what waits in
    // the pack.
    service.Drain();
    pingback::shutdown_log_post();
    // The click from above, two plays and one error, in the order of sending.
    logs = service.sink.WaitForLogs(4);
    REQUIRE(logs.size() == 4);

    const struct {
        const char* key;
        const char* first;
        const char* second;
    } cases[] = {
        {"UM_Key_Rate", "25%", "0%"},
        {"UM_Key_StartFrame", "59:59", "1:00:00"},
        {"UM_Key_SetNumber", "第12集", "第1集"},
        {"UM_Key_Definition", "720P", "720P"},
        {"UM_Key_VideoCategory2", "3/4", "3/4"},
        {"UM_Key_VideoType", "剧集", "剧集"},
        {"UM_Key_PlayType", "离线", "离线"},
        {"UM_Key_PlaySpeed", "1.500000", "1.000000"},
        {"UM_Key_SourceChannel", "5#@#new", "5#@#new"},
        {"UM_Key_SourceSection", "row", "row"},
    };
    for (const auto& one : cases) {
        CAPTURE(one.key);
        CHECK(TextOf(logs[1], one.key) == one.first);
        CHECK(TextOf(logs[2], one.key) == one.second);
    }
    CHECK(TextOf(logs[3], "UM_Key_Stage") == "-");
    CHECK(TextOf(logs[3], "UM_Key_Errors") == "a%20b");
    CHECK(TextOf(logs[3], "UM_Key_ErrorsType") == "type");

    // Threads that go on posting find no producer, or make a new one; neither may crash.
    std::atomic<bool> enough = false;
    std::vector<std::thread> posters;
    for (int i = 0; i < 3; ++i)
        posters.emplace_back([&] {
            while (!enough) {
                pingback::post_log({{"key", "value"}});
                std::this_thread::sleep_for(100us);
            }
        });
    // Nothing is compared here: the shutdowns fall among the posts of three threads, and the test
    // passes if all of it comes to an end.
    for (int i = 0; i < 5; ++i) {
        std::this_thread::sleep_for(20ms);
        pingback::shutdown_log_post();
    }
    enough = true;
    // The threads are joined before the last shutdown, so none can make a new producer after it.
    for (std::thread& poster : posters)
        poster.join();
    pingback::shutdown_log_post();
}
