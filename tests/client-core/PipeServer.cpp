/*
 * Runs a real CPipeServer on a thread and talks to it through CPipeClient and
 * SendToRunningInstance. Messages end up in a handler registered as "main", whose result decides
 * between the answers OK and ERROR. The tests cover the JSON form, silent and simultaneous
 * clients, the length limit, a server replaced by a newer one, and a foreign user.
 */
#include "ZQClient/pipe/PipeServer.h"

#include <doctest/doctest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "ZQClient/core/InterfaceComponent.h"
#include "ZQClient/data/ipc/IPCMessage.h"
#include "ZQClient/data/json/ToJson.h"
#include "ZQClient/pipe/PipeClient.h"

using namespace std::chrono_literals;

namespace {

struct MainWindow : CInterface, CIPCHandler {
    bool HandleIPCMessage(const std::string& message) override
    {
        std::lock_guard lock(mutex);
        messages.push_back(message);
        return message != "refuse";
    }
    std::mutex mutex;
    std::vector<std::string> messages;
};

MainWindow& GetWindow()
{
    // The registry keeps pointing at this window from test to test, so it is static and only its
    // messages are cleared.
    static MainWindow window;
    CInterfaceComponent::GetInstance().Register("main", &window);
    window.messages.clear();
    return window;
}

class RunningServer {
public:
    RunningServer()
    {
        const auto before = Socket();
        // Init keeps its thread until Stop is called, so its result is stored for the destructor
        // to check.
        thread_ = std::thread([this] { stopped_ = server_.Init(ipc::kSocketName); });
        // A changed socket file shows that this server has made its own, even when an earlier one
        // left a file at the same path.
        while (Socket() == before)
            std::this_thread::sleep_for(1ms);
    }
    ~RunningServer()
    {
        // Stop has to come before join, which would otherwise wait forever; stopped_ is read only
        // after the thread has ended.
        server_.Stop();
        thread_.join();
        CHECK(stopped_);
    }

private:
    // Differs from server to server, while the earlier one lives.
    static std::pair<ino_t, long> Socket()
    {
        // Zeroed, so that a missing file compares as {0, 0}.
        struct stat status {};
        stat(ipc::GetSocketPath(ipc::kSocketName).c_str(), &status);
        return {status.st_ino, status.st_ctim.tv_nsec};
    }

    CPipeServer server_;
    bool stopped_ = false;
    std::thread thread_;
};

std::string Ask(const std::string& message)
{
    CPipeClient client;
    REQUIRE(client.Open(ipc::kSocketName));
    REQUIRE(client.Write(message));
    return client.Read();
}

} // namespace

TEST_CASE("A message survives its way as text; what is none arrives empty")
{
    const std::string text = data::ToJson(ipc::IPCMessage{ipc::kPlay, "/home/ä/影片 \"1\".mp4"});
    CHECK(text == R"({"cmd":"play","param":"/home/ä/影片 \"1\".mp4"})");
    CHECK(ipc::parse(text).param == "/home/ä/影片 \"1\".mp4");
    CHECK(ipc::parse(R"({"cmd":"open","param":null})").cmd == "open");
    for (const char* bad : {"", "open", "[]", R"({"cmd":1,"param":""})"})
        CHECK(ipc::parse(bad).cmd.empty());
}

TEST_CASE("The running client answers every second start, whatever others do")
{
    MainWindow& window = GetWindow();
    RunningServer server;
    // This client connects and never writes; the others must be answered nevertheless.
    CPipeClient silent;
    REQUIRE(silent.Open(ipc::kSocketName));

    // The answer carries its closing zero byte, hence 3 bytes for OK and 6 for ERROR.
    CHECK(Ask("hello") == std::string("OK\0", 3));
    CHECK(Ask("refuse") == std::string("ERROR\0", 6));
    CHECK_FALSE(SendToRunningInstance("refuse"));
    CHECK(Ask(std::string(ipc::kLongestMessage, 'x')) == std::string("OK\0", 3));
    // A single byte over the limit gets no answer at all, which Read shows as an empty string.
    CHECK(Ask(std::string(ipc::kLongestMessage + 1, 'x')).empty());

    window.messages.clear();
    std::vector<std::thread> starts;
    for (int i = 0; i < 20; ++i)
        starts.emplace_back([i] { CHECK(SendToRunningInstance(std::to_string(i))); });
    for (auto& start : starts)
        start.join();
    CHECK(window.messages.size() == 20);
}

TEST_CASE("The later of two clients gets the messages, also when the earlier one has gone")
{
    GetWindow();
    auto old_client = std::make_unique<RunningServer>();
    RunningServer restarted;
    CHECK(Ask("hello") == std::string("OK\0", 3));
    // The end of the older server must not take away the socket that now belongs to the newer one.
    old_client.reset();
    CHECK(Ask("hello") == std::string("OK\0", 3));
}

TEST_CASE("Without a running client a second start hears so at once")
{
    {
        RunningServer leaves_its_socket;
    }
    const auto start = std::chrono::steady_clock::now();
    CHECK_FALSE(SendToRunningInstance("{}"));
    // The bound tells a prompt failure from one that waits for a timeout.
    CHECK(std::chrono::steady_clock::now() - start < 1s);
}

TEST_CASE("Another user can't command the client" * doctest::skip(geteuid() != 0))
{
    MainWindow& window = GetWindow();
    RunningServer server;
    const pid_t other = fork();
    if (other == 0) {
        CPipeClient client;
        // The group is changed first, because after setuid the process may no longer do so.
        const bool served = setgid(65534) == 0 && setuid(65534) == 0 && client.Open(ipc::kSocketName) &&
                            client.Write("hello") && !client.Read().empty();
        _exit(served);
    }
    int status = -1;
    waitpid(other, &status, 0);
    // The exit code is 1 only if the foreign user got an answer.
    CHECK(status == 0);
    CHECK(window.messages.empty());
}
