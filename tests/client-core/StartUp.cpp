/*
 * Checks what happens before the client's window exists: whether a start becomes the client or
 * hands its wish to the running one and ends, and how folders, identity and settings are prepared.
 * Second starts are forked children whose exit code tells the outcome. The process itself plays
 * the running client, with a pipe server on a thread and a window that collects the messages.
 */
#include "ZQClient/main/StartUp.h"

#include <doctest/doctest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "ZQClient/core/InterfaceComponent.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/ipc/IPCMessage.h"
#include "ZQClient/pipe/PipeServer.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

using utility::fs::FileSystem;
using utility::string::ws2s;

namespace {

struct MainWindow : CInterface, CIPCHandler {
    bool HandleIPCMessage(const std::string& message) override { return messages += message, true; }
    std::string messages;
};

// Starts a client in a process of its own; true when that ended because another one runs.
bool SecondStartEnds(std::initializer_list<const char*> arguments)
{
    // Only the calling thread lives on in a fork, so the server keeps answering in the parent
    // alone.
    const pid_t process = fork();
    if (process == 0)
        _exit(startup::BecomeTheClient(arguments.size(), arguments.begin()) ? 1 : 0);
    int status = -1;
    waitpid(process, &status, 0);
    return status == 0;
}

} // namespace

TEST_CASE("A second start hands over what it was asked for and ends")
{
    const char* arguments[] = {"VemoClient"};
    // Has to come first: this process must hold the instance before any child tries to become the
    // client.
    REQUIRE(startup::BecomeTheClient(1, arguments));
    MainWindow window;
    CInterfaceComponent::GetInstance().Register("main", &window);
    CPipeServer server;
    std::thread thread([&] { server.Init("Vemo_VIDEO_PC_CLIENT"); });
    // Gives the server time to open its socket before the first child looks for it.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));

    const auto start = std::chrono::steady_clock::now();
    CHECK(SecondStartEnds({"VemoClient"}));
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    MESSAGE("second start: " << took.count() << " ms");
    CHECK(SecondStartEnds({"VemoClient", "--mode=fsopen", "--file=/home/ä b/a--b.mp4"}));
    CHECK(SecondStartEnds({"VemoClient", "--mode=uninstaller"}));
    // A start with --type is let through beside the running client and hands nothing over, so the
    // text below has no entry for it.
    CHECK_FALSE(SecondStartEnds({"VemoClient", "--type=utility"}));
    server.Stop();
    // After join no other thread touches the messages, so they can be read without a lock.
    thread.join();
    CHECK(window.messages == R"({"cmd":"open","param":""})"
                             R"({"cmd":"play","param":"/home/ä b/a--b.mp4"})"
                             R"({"cmd":"get_uninstaller_cancel_vip","param":""})");

    CNamedLock installer;
    REQUIRE(installer.Take(kInstallerLock));
    // With the instance free again, only the installer's lock can be the reason that the next
    // start ends.
    CZQClientEnvManager::GetInstance().instance_mutex.Release();
    CHECK(SecondStartEnds({"VemoClient"}));
}

TEST_CASE("A start while the running client ends takes its place")
{
    int ends[2];
    REQUIRE(pipe(ends) == 0);
    const pid_t ending = fork();
    if (ending == 0) {
        CNamedLock lock;
        if (!lock.Take(kInstanceLock) || write(ends[1], "g", 1) != 1)
            _exit(1);
        // Holds the lock for a while after the sign, and gives it up only by ending.
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        _exit(0);
    }
    char sign;
    // Waiting for the sign makes sure that the second start meets a lock that is taken.
    REQUIRE(read(ends[0], &sign, 1) == 1);
    // Nobody serves the socket here, so the start has to outwait the 300 ms and then take the lock
    // itself.
    CHECK_FALSE(SecondStartEnds({"VemoClient"}));
    waitpid(ending, nullptr, 0);
}

TEST_CASE("The first start makes the folders, the identity and a place for downloads")
{
    startup::CheckCacheDirs();
    const std::wstring posters = FileSystem::get_album_cache_dir();
    for (const wchar_t* name : {L"a.jpg", L"b.jpg.vemo.tmp"})
        REQUIRE(FileSystem::save_local_string_file(posters + name, "x"));
    // The first call made the folder that the two files need; this one must clear away the
    // unfinished download and keep the finished picture.
    startup::CheckCacheDirs();
    CHECK(FileSystem::path_file_exists(posters + L"a.jpg"));
    CHECK_FALSE(FileSystem::path_file_exists(posters + L"b.jpg.vemo.tmp"));

    startup::FillEnvironment();
    startup::CheckClientID();
    const std::string id = utility::client::ReadClientID();
    CHECK_FALSE(id.empty());
    // A repeated check has to keep the identity that exists and not make a new one.
    startup::CheckClientID();
    CHECK(utility::client::ReadClientID() == id);
    CHECK_FALSE(startup::GetSystemInfo().version.empty());

    startup::ChooseDownloadFolder();
    auto& environment = CZQClientEnvManager::GetInstance();
    CHECK(environment.GetSettings().app.video_cache_dir == FileSystem::get_video_dir());
    CHECK(std::filesystem::is_directory(ws2s(FileSystem::get_video_dir())));

    env::ClientSettings settings = environment.GetSettings();
    settings.app.video_cache_dir = posters; // the viewer's own choice stays while it exists
    environment.SaveSettings(settings);
    startup::ChooseDownloadFolder();
    CHECK(environment.GetSettings().app.video_cache_dir == posters);
}
