#include "ZimZimService/Service.h"

#include <glib.h>
#include <poll.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <systemd/sd-daemon.h>

#include <algorithm>
#include <array>
#include <bit>
#include <csignal>
#include <memory>
#include <system_error>
#include <thread>

#include "ZimZimService/Log.h"
#include "ZimZimService/Requests.h"
#include "utility/File.h"

namespace ZQTVService {

namespace {

using utility::File;

constexpr char kSocketName[] = "zqtv-vemoclient-pc-srv";
constexpr std::size_t kLongestRequest = 4096; // bytes

static_assert(std::endian::native == std::endian::little, "messages are read and written as they lie in memory");

// Up to the first terminator. Empty when it is no text.
std::string ToText(const gunichar2* units, std::size_t count)
{
    const std::unique_ptr<char, decltype(&g_free)> text(
        g_utf16_to_utf8(units, static_cast<glong>(count), nullptr, nullptr, nullptr), g_free);
    return text ? text.get() : "";
}

bool SendReply(const File& client, std::u16string_view reply)
{
    const std::u16string message = reply.empty() ? u"" : std::u16string(reply) + u'\0';
    const std::size_t size = message.size() * sizeof(char16_t);
    return send(client.Get(), message.data(), size, MSG_NOSIGNAL) == static_cast<ssize_t>(size);
}

void WorkerThread(File client)
{
    Log("Request Worker Thread starts.");
    for (;;) {
        std::array<gunichar2, kLongestRequest / 2> units;
        const ssize_t size = recv(client.Get(), units.data(), kLongestRequest, MSG_TRUNC); // tells the whole size
        if (size == 0 || (size < 0 && errno == ECONNRESET)) {
            Log("Request Worker Thread: client disconnected.");
            break;
        }
        if (size < 0 || static_cast<std::size_t>(size) > kLongestRequest) {
            Log("Request Worker Thread ReadFile failed, GLE=", size < 0 ? errno : EMSGSIZE);
            break;
        }
        const std::string request = ToText(units.data(), static_cast<std::size_t>(size) / 2);
        Log("Request Worker Thread Get Request:" + request);
        if (!SendReply(client, GetAnswerToRequest(request))) {
            Log("WorkerThread WriteFile failed, GLE=", errno);
            break;
        }
    }
    Log("WorkerThread exiting after free.");
}

// Without a socket errno says why.
File Listen()
{
    const char* folder = std::getenv("RUNTIME_DIRECTORY");
    const std::string path = std::string(folder ? folder : "/run/vemo") + "/" + kSocketName;
    sockaddr_un address{.sun_family = AF_UNIX};
    if (path.size() >= sizeof address.sun_path)
        return errno = ENAMETOOLONG, File();
    std::ranges::copy(path, address.sun_path);
    unlink(path.c_str());
    File listener(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    if (!listener || bind(listener.Get(), reinterpret_cast<sockaddr*>(&address), sizeof address) != 0 ||
        chmod(path.c_str(), 0666) != 0 || listen(listener.Get(), SOMAXCONN) != 0)
        return {};
    return listener;
}

bool Report(const std::string& state)
{
    return sd_notify(false, state.c_str()) > 0;
}

void ServiceCtrlHandler()
{
    if (!Report("STOPPING=1\nSTATUS=stop pending"))
        Log("ZQTV Video Service ServiceCtrlHandler: SetServiceStatus SERVICE_STOP_PENDING failed.");
}

// 0 after a stop, else what went wrong.
int ServiceWorkerThread(const File& listener, const File& stop_signal)
{
    Log("ServiceWorkerThread run.");
    for (;;) {
        pollfd waited[] = {{stop_signal.Get(), POLLIN, 0}, {listener.Get(), POLLIN, 0}};
        if (poll(waited, 2, -1) < 0)
            continue;
        if (waited[0].revents)
            return ServiceCtrlHandler(), 0;
        File client(accept4(listener.Get(), nullptr, nullptr, SOCK_CLOEXEC));
        if (!client) {
            poll(waited, 1, 100); // it may be for want of descriptors, until a client leaves
            continue;
        }
        Log("Client connected, creating a processing thread.");
        try {
            std::thread(WorkerThread, std::move(client)).detach();
        } catch (const std::system_error& error) {
            Log("CreateThread failed, GLE=", error.code().value());
            return error.code().value();
        }
    }
}

// No thread is interrupted by the signal with which systemd stops a service: it can be read here instead.
File CatchStopSignal()
{
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGTERM);
    sigprocmask(SIG_BLOCK, &signals, nullptr);
    return File(signalfd(-1, &signals, SFD_CLOEXEC));
}

void ServiceMain()
{
    if (!Report("STATUS=start pending"))
        Log("ZQTV Video Service ServiceMain: SetServiceStatus failed.");
    const File stop_signal = CatchStopSignal();
    const File listener = stop_signal ? Listen() : File();
    int error = errno;
    if (!listener) {
        Log("CreateNamedPipe failed, GLE=", error);
    } else {
        if (!Report("READY=1\nSTATUS=running"))
            Log("ZQTV Video Service ServiceMain: SetServiceStatus SERVICE_RUNNING failed.");
        error = ServiceWorkerThread(listener, stop_signal);
    }
    if (!Report("STATUS=stopped\nERRNO=" + std::to_string(error)))
        Log("ZQTV Video Service ServiceMain: SetServiceStatus SERVICE_STOPPED failed.");
}

} // namespace

bool Run()
{
    if (!std::getenv("NOTIFY_SOCKET"))
        return Log("ZQTV Video Service Run StartServiceCtrlDispatcher failed=", ENOTCONN), false;
    ServiceMain();
    Log("ZQTV Video Service Run succeed.");
    return true;
}

} // namespace ZQTVService
