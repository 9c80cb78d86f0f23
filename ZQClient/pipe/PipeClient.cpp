#include "ZQClient/pipe/PipeClient.h"

#include <glog/logging.h>
#include <sys/time.h>

#include <cerrno>

#include "ZQClient/data/ipc/IPCMessage.h"
#include "platform/window/Window.h"

bool CPipeClient::Open(const std::string& name)
{
    sockaddr_un address;
    socket_.Reset(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0));
    if (!socket_ || !ipc::FillAddress(ipc::GetSocketPath(name), address)) {
        LOG(ERROR) << "CPipeClient::Open create pipe client failed:" << errno;
        return false;
    }
    const timeval limit{.tv_sec = 2, .tv_usec = 0};
    setsockopt(socket_.Get(), SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof(limit));
    setsockopt(socket_.Get(), SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof(limit));

    // Waits while the running client has more second starts to answer than it can queue.
    for (int attempt = 0; attempt < 3; ++attempt) {
        if (connect(socket_.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0) {
            LOG(INFO) << "CPipeClient::Open create pipe client succeed.";
            return true;
        }
        if (errno != EAGAIN && errno != EINTR)
            break;
    }
    LOG(ERROR) << "CPipeClient::Open create pipe client failed:" << errno;
    socket_.Reset();
    return false;
}

bool CPipeClient::Write(const std::string& message)
{
    if (!socket_)
        return false;
    LOG(INFO) << "CPipeClient::Write sending message to server: " << message;
    const ssize_t written = send(socket_.Get(), message.data(), message.size(), MSG_NOSIGNAL);
    if (written == static_cast<ssize_t>(message.size()))
        return true;
    LOG(ERROR) << "CPipeClient::Write WriteFile failed:" << errno << " msg length=" << message.size() << " written "
               << written;
    return false;
}

std::string CPipeClient::Read()
{
    char answer[1024];
    const ssize_t size = socket_ ? recv(socket_.Get(), answer, sizeof(answer), 0) : 0;
    return size > 0 ? std::string(answer, size) : std::string();
}

bool SendToRunningInstance(const std::string& message)
{
    CPipeClient client;
    if (client.Open(ipc::kSocketName) && client.Write(message))
        return client.Read().starts_with("OK");

    const HWND window = platform::FindWindow(ipc::kMainWindowClass, ipc::kMainWindowTitle);
    if (!platform::IsWindow(window))
        return false;
    COPYDATASTRUCT data{};
    data.cbData = message.size();
    data.lpData = const_cast<char*>(message.data());
    LRESULT result = 0;
    return platform::SendCopyData(window, nullptr, data, 3000, &result) && result != 0;
}
