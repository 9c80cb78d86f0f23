#include <pwd.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>

#include <csignal>
#include <functional>

#include <boost/json.hpp>

#include "tests/update-service/Machine.h"
#include "utility/File.h"

using namespace packages;
using namespace std::string_literals;
using utility::File;

namespace {

namespace fs = std::filesystem;

std::string Message(const std::u16string& text)
{
    return {reinterpret_cast<const char*>(text.c_str()), (text.size() + 1) * 2};
}

const std::string kExecuted = Message(u"executed system.");
const std::string kRefused = Message(u"request update file not exists");

File OpenSocket(int type, const Path& path, int (*attach)(int, const sockaddr*, socklen_t))
{
    sockaddr_un address{.sun_family = AF_UNIX};
    path.string().copy(address.sun_path, sizeof address.sun_path - 1);
    File file(socket(AF_UNIX, type | SOCK_CLOEXEC, 0));
    const timeval patience{Machine::kPatience / 1000, 0};
    setsockopt(file.Get(), SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    return attach(file.Get(), reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 ? std::move(file) : File();
}

std::string Receive(const File& socket)
{
    char message[8192];
    const ssize_t size = recv(socket.Get(), message, sizeof message, 0);
    return size < 0 ? "(no message)" : std::string(message, size);
}

void Send(const File& socket, const std::string& message)
{
    send(socket.Get(), message.data(), message.size(), MSG_NOSIGNAL);
}

std::string Ask(const File& socket, const std::string& message)
{
    Send(socket, message);
    return Receive(socket);
}

// The service as systemd runs it, with the operator's key beside it.
struct Service : Machine {
    Service()
    {
        WriteFile(config, boost::json::serialize(boost::json::object{{"update_key", MakeKey(key)}}));
        create_directory(folder / "state");
        notices = OpenSocket(SOCK_DGRAM, folder / "notify", bind);
        const std::string here = folder;
        process = Start({}, "NOTIFY_SOCKET=" + here + "/notify RUNTIME_DIRECTORY=" + here + " STATE_DIRECTORY=" + here +
                                "/state XDG_CONFIG_HOME=" + here + "/user");
        REQUIRE(Receive(notices) == "STATUS=start pending");
        REQUIRE(Receive(notices).starts_with("READY=1"));
    }

    void SitAtConsole()
    {
        setenv("DISPLAY", ":77", 1); // the mock's sessions have its own
        StartMock("org.freedesktop.login1", "logind");
        REQUIRE(RunTool({"gdbus", "call", "--system", "-d", "org.freedesktop.login1", "-o", "/org/freedesktop/login1",
                         "-m", "org.freedesktop.DBus.Mock.AddSession", "c7", "seat0", "1000", "mira", "true"}) == 0);
    }

    File Connect() const { return OpenSocket(SOCK_SEQPACKET, folder / "zqtv-vemoclient-pc-srv", connect); }

    // When it runs, it tells how in a file of that name.
    Path WritePackage(const std::string& name) const
    {
        const Path package = folder / "packages" / name;
        WriteFile(package,
                  "#!/bin/sh\necho \"$(dirname \"$0\") $* $(id -u) $XDG_SESSION_ID $DISPLAY $NOTIFY_SOCKET\" > '" +
                      Trace(name).string() + "'\n");
        chmod(package.c_str(), 0755);
        return package;
    }
    Path SignedPackage(const std::string& name) const
    {
        const Path package = WritePackage(name);
        Sign(package, key);
        return package;
    }
    Path Trace(const std::string& name) const { return folder / (name + ".ran"); }
    bool WaitForRun(const std::string& name) const
    {
        const std::string how =
            (folder / "state/packages").string() + " /S " + std::to_string(geteuid()) + " c7 :77 \n";
        return e2e::WaitUntil([&] { return ReadFile(Trace(name)) == how; }, kPatience);
    }
    bool HasAnyCopy() const { return exists(folder / "state/packages") && !is_empty(folder / "state/packages"); }

    const Path key = folder / "update.key";
    const Path config = program.parent_path() / "config/service.json";
    File notices;
    std::unique_ptr<e2e::Program> process;
};

} // namespace

TEST_CASE("Proved packages run as copies in the console's session, for several clients at once")
{
    Service service;
    service.SitAtConsole();
    const File held(open(service.config.c_str(), O_RDONLY | O_CLOEXEC)); // as any user can hold it
    REQUIRE(flock(held.Get(), LOCK_EX) == 0);
    const File first = service.Connect();
    const File second = service.Connect();
    const File third = service.Connect();
    const Path one = service.SignedPackage("one");
    const Path other = service.SignedPackage("другой 🎬");
    Send(first, Message(one.u16string()));
    Send(second, Message(other.u16string()));
    CHECK(Ask(third, Message(u"nothing")) == kRefused);
    CHECK_FALSE(service.HasSaid("Client Request executed")); // it did not wait for the two

    CHECK(Receive(first) == kExecuted);
    CHECK(Receive(second) == kExecuted);
    CHECK(service.WaitForRun("one"));
    CHECK(service.WaitForRun("другой 🎬"));
    CHECK(status(service.folder / "state/packages").permissions() == fs::perms::owner_all);
}

TEST_CASE("What is not proved runs nothing")
{
    Service service;
    service.SitAtConsole();
    const Path stranger = service.folder / "stranger.key";
    // A user's own configuration does not count.
    WriteFile(service.folder / "user/vemo/service.json",
              boost::json::serialize(boost::json::object{{"update_key", MakeKey(stranger)}}));
    const Path good = service.SignedPackage("good");

    const std::pair<const char*, std::function<void(const Path&)>> spoilers[] = {
        {"unsigned", [](const Path& file) { fs::remove(file.string() + ".sig"); }},
        {"altered", [](const Path& file) { WriteFile(file, ReadFile(file) + "#"); }},
        {"cut short", [](const Path& file) { resize_file(file, file_size(file) - 1); }},
        {"another key", [&](const Path& file) { Sign(file, stranger); }},
        {"missing", [](const Path& file) { remove(file); }},
        {"folder", [](const Path& file) { remove(file), create_directory(file); }},
        {"pipe", [](const Path& file) { remove(file), mkfifo(file.c_str(), 0755); }},
        {"signature is a pipe",
         [](const Path& file) { fs::remove(file.string() + ".sig"), mkfifo((file.string() + ".sig").c_str(), 0644); }},
        {"link",
         [](const Path& file) { rename(file, Path(file.string() + "2")), create_symlink(file.string() + "2", file); }},
        {"endless", [](const Path& file) { resize_file(file, std::uintmax_t{1} << 36); }},
    };
    const File client = service.Connect();
    for (const auto& [name, spoil] : spoilers) {
        const std::string what = name;
        CAPTURE(what);
        const Path package = service.SignedPackage(name);
        spoil(package);
        CHECK(Ask(client, Message(package.u16string())) == kRefused);
        CHECK(service.HasSaid(": " + package.string() + "\n")); // with the reason before it
    }
    CHECK(Ask(client, Message(relative(good).u16string())) == kRefused);

    // A key that users could have put there proves nothing.
    for (const Path& place : {service.config, service.config.parent_path(), service.folder}) {
        CAPTURE(place);
        permissions(place, fs::perms::others_write, fs::perm_options::add);
        CHECK(Ask(client, Message(good.u16string())) == kRefused);
        permissions(place, fs::perms::others_write, fs::perm_options::remove);
    }
    CHECK_FALSE(service.HasAnyCopy());
    CHECK(Ask(client, Message(good.u16string())) == kExecuted);
}

TEST_CASE("A package that is exchanged while the service waits: what was proved runs")
{
    Service service;
    service.SitAtConsole();
    const Path package = service.SignedPackage("good");
    const Path evil = service.WritePackage("evil");
    const File client = service.Connect();
    Send(client, Message(package.u16string()));
    REQUIRE(e2e::WaitUntil([&] { return service.HasSaid("do system call with /S: "); }, Machine::kPatience));
    rename(evil, package);
    CHECK(Receive(client) == kExecuted);
    CHECK(service.WaitForRun("good"));
    CHECK_FALSE(exists(service.Trace("evil")));
}

TEST_CASE("A package that can't be started gets an empty reply, and the connection stays")
{
    Service service;
    const File client = service.Connect();
    CHECK(Ask(client, Message(service.SignedPackage("nobody at the console").u16string())) == "");
    CHECK_FALSE(exists(service.Trace("nobody at the console")));

    service.SitAtConsole();
    const Path text = service.folder / "no program";
    WriteFile(text, "true\n");
    Sign(text, service.key);
    CHECK(Ask(client, Message(text.u16string())) == "");
    CHECK(service.HasSaid("\nCreateProcess failed\n"));
    CHECK(Ask(client, Message(u"")) == kRefused);
}

TEST_CASE("Requests at the edges of their form")
{
    Service service;
    const File client = service.Connect();
    for (const std::string& request : {std::string(4096, 'a'), "a"s, Message(u"QUIT NOW! "), Message(u"\xD800"),
                                       Message(u"/x\nZQTVService::Run forged")})
        CHECK(Ask(client, request) == kRefused);
    CHECK_FALSE(service.HasSaid("\nZQTVService::Run forged"));

    CHECK(Ask(client, std::string(4098, 'a')) == "");
    CHECK(service.HasSaid("ReadFile failed, GLE=" + std::to_string(EMSGSIZE)));

    // What follows the terminator does not count.
    Send(service.Connect(), Message(u"QUIT NOW!") + "more.");
    CHECK(service.process->WaitForEnd(Machine::kPatience) == 1024 % 256);
    char notice = 0;
    CHECK(recv(service.notices.Get(), &notice, 1, MSG_DONTWAIT) < 0);
}

TEST_CASE("A stop is reported to systemd and does not wait for clients")
{
    Service service;
    const File client = service.Connect();
    REQUIRE(Ask(client, Message(u"hello")) == kRefused);
    kill(service.process->Id(), SIGTERM);
    CHECK(Receive(service.notices).starts_with("STOPPING=1"));
    CHECK(Receive(service.notices) == "STATUS=stopped\nERRNO=0");
    CHECK(service.process->WaitForEnd(Machine::kPatience) == 0);
}

TEST_CASE("An ordinary user can have a proved package run and end the service, and no more")
{
    if (geteuid() != 0) {
        MESSAGE("skipped: only root can act as a second user");
        return;
    }
    Service service;
    service.SitAtConsole();
    const passwd nobody = *getpwnam("nobody");
    const auto as_nobody = [&](const std::function<bool()>& deed) {
        const pid_t child = fork();
        if (child == 0)
            _exit(setgid(nobody.pw_gid) == 0 && setuid(nobody.pw_uid) == 0 && deed() ? 0 : 1);
        int status = -1;
        return waitpid(child, &status, 0) == child && status == 0;
    };
    const auto gets = [&](const Path& package, const std::string& reply) {
        return as_nobody([&] { return Ask(service.Connect(), Message(package.u16string())) == reply; });
    };
    const Path package = service.SignedPackage("theirs");
    REQUIRE(chown(package.c_str(), nobody.pw_uid, nobody.pw_gid) == 0);

    CHECK(gets(service.WritePackage("unsigned"), kRefused));
    CHECK(gets(package, kExecuted));
    CHECK(service.WaitForRun("theirs")); // as root
    const Path copy = fs::directory_iterator(service.folder / "state/packages")->path();
    CHECK(as_nobody([&] { return access(copy.c_str(), W_OK) != 0 && access(copy.parent_path().c_str(), W_OK) != 0; }));

    REQUIRE(chown(service.config.c_str(), nobody.pw_uid, nobody.pw_gid) == 0);
    CHECK(gets(package, kRefused));

    CHECK(gets("QUIT NOW!", ""));
    CHECK(service.process->WaitForEnd(Machine::kPatience) == 0);
}
