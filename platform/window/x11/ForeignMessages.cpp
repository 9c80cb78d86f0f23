/*
 * Carries window messages to windows of other processes over local sockets and reads those that
 * come in. A sender finds the channel name on the target window, connects and writes one Packet
 * with optional bytes behind it. At the other end the GLib main loop calls AcceptConnection and
 * then ReadPacket, and Receive hands the message to the window. Posting reuses one connection per
 * channel under a mutex, while a send that wants an answer opens its own and blocks until the
 * answer or the time limit. Nothing arrives before ChannelName has run once, since that starts the
 * listening. FindWindow searches the X tree for a window by name.
 */
#include <glib-unix.h>
#include <glog/logging.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/uio.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <random>

#include "platform/window/x11/Subjects.h"

// Messages between processes of one user. Every process listens at a socket whose name stands on its windows. Both
// ends look who the other one is, and the receiver takes only messages that it has allowed.
namespace platform {

using namespace x11;

namespace {

// Both ends depend on this limit: SendForeign refuses more, and ReadPacket offers a buffer of just
// this size, beyond which a record would lose its tail.
constexpr std::size_t MostBytes = 128 * 1024;

// Travels as raw memory, so both processes must agree on the order and widths of the fields: three
// of 8 bytes and two of 4 make 32 without padding.
struct Packet {
    std::uint64_t window = 0;
    std::uint64_t wParam = 0;
    std::uint64_t lParam = 0;
    std::uint32_t message = 0;
    std::uint32_t wants_answer = 0;
};

// Sole owner of a descriptor, which it closes at its end; -1 stands for none.
class Socket {
public:
    Socket() = default;
    explicit Socket(int descriptor) : descriptor_(descriptor) {}
    Socket(Socket&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    Socket& operator=(Socket&& other) noexcept
    {
        // The old descriptor goes to the other object and is closed when that one dies.
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~Socket()
    {
        if (descriptor_ != -1)
            close(descriptor_);
    }
    int Get() const { return descriptor_; }
    explicit operator bool() const { return descriptor_ != -1; }

private:
    int descriptor_ = -1;
};

// Ranges of message numbers, both ends included.
std::vector<std::pair<UINT, UINT>> allowed;
std::mutex messages_mutex;
std::map<std::string, Socket> connections; // for posting: one each, so that messages keep their order

bool IsAllowed(UINT message)
{
    return message == WM_COPYDATA || std::any_of(allowed.begin(), allowed.end(), [&](const auto& range) {
               return message >= range.first && message <= range.second;
           });
}

// The kernel supplies the user id of the peer, so the other process cannot simply claim one. If
// the query fails, the peer counts as a stranger.
bool IsSameUser(const Socket& socket)
{
    ucred other{};
    socklen_t size = sizeof other;
    return getsockopt(socket.Get(), SOL_SOCKET, SO_PEERCRED, &other, &size) == 0 && other.uid == getuid();
}

// Names that begin with a zero byte lie in no folder and go with their socket.
socklen_t MakeAddress(const std::string& name, sockaddr_un& address)
{
    address = {};
    address.sun_family = AF_UNIX;
    // One byte stays reserved for the leading zero; a longer name is cut, in the same way for
    // listening and connecting.
    const std::size_t length = std::min(name.size(), sizeof address.sun_path - 1);
    std::memcpy(address.sun_path + 1, name.data(), length);
    // The length must stop at the last character, because zero bytes after it would count as part
    // of such a name. A name of 20 bytes gives 2 + 1 + 20 = 23.
    return static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + 1 + length);
}

// ---- Receiving

void Answer(const Socket& socket, LRESULT result)
{
    const std::int64_t answer = result;
    // The sender may have given up by now; then this must neither raise SIGPIPE nor block.
    send(socket.Get(), &answer, sizeof answer, MSG_NOSIGNAL | MSG_DONTWAIT);
}

void Receive(const std::shared_ptr<Socket>& socket, const Packet& packet, const char* bytes, std::size_t size)
{
    const HWND window = reinterpret_cast<HWND>(packet.window);
    if (!IsAllowed(packet.message) || !Find(window)) {
        LOG(WARNING) << "ForeignMessages::Receive dropped message " << packet.message;
        // Ends the sender's poll at once: its recv gets 0 bytes instead of 8, and SendForeign
        // returns false.
        if (packet.wants_answer)
            shutdown(socket->Get(), SHUT_RDWR); // the sender need not wait
        return;
    }
    // WM_COPYDATA is never queued, since its bytes live only until ReadPacket returns.
    if (!packet.wants_answer && packet.message != WM_COPYDATA) {
        PostMessage(window, packet.message, packet.wParam, static_cast<LPARAM>(packet.lParam));
        return;
    }
    // The sender put dwData into lParam, as a pointer would mean nothing here.
    COPYDATASTRUCT data{packet.lParam, static_cast<std::uint32_t>(size), bytes};
    const LPARAM argument =
        packet.message == WM_COPYDATA ? reinterpret_cast<LPARAM>(&data) : static_cast<LPARAM>(packet.lParam);
    Answer(*socket, SendMessage(window, packet.message, packet.wParam, argument));
}

gboolean ReadPacket(gint, GIOCondition, gpointer data)
{
    // A copy, so that the socket stays open for the answer even if the source is removed while the
    // window handles the message.
    const auto socket = *static_cast<std::shared_ptr<Socket>*>(data);
    Packet packet;
    std::vector<char> bytes(MostBytes);
    iovec parts[] = {{&packet, sizeof packet}, {bytes.data(), bytes.size()}};
    msghdr message{};
    message.msg_iov = parts;
    message.msg_iovlen = 2;
    const ssize_t size = recvmsg(socket->Get(), &message, MSG_DONTWAIT);
    if (size < 0 && (errno == EAGAIN || errno == EINTR))
        return G_SOURCE_CONTINUE;
    // Covers a closed connection (0 bytes), an error and a record shorter than the header.
    // Removing the source frees its share of the socket.
    if (size < static_cast<ssize_t>(sizeof packet))
        return G_SOURCE_REMOVE;
    Receive(socket, packet, bytes.data(), static_cast<std::size_t>(size) - sizeof packet);
    return G_SOURCE_CONTINUE;
}

// The source owns a shared pointer on the heap, which GLib deletes together with the source. It
// runs in the default main context.
template <typename Function>
void WatchSocket(const std::shared_ptr<Socket>& socket, Function function)
{
    GSource* source = g_unix_fd_source_new(socket->Get(), static_cast<GIOCondition>(G_IO_IN | G_IO_HUP));
    g_source_set_callback(source, G_SOURCE_FUNC(static_cast<GUnixFDSourceFunc>(function)), new std::shared_ptr(socket),
                          [](gpointer data) { delete static_cast<std::shared_ptr<Socket>*>(data); });
    // A handler may run a main loop of its own; without this GLib would hold back further packets
    // of this socket until it returned.
    g_source_set_can_recurse(source, TRUE);
    g_source_attach(source, nullptr);
    g_source_unref(source);
}

gboolean AcceptConnection(gint listener, GIOCondition, gpointer)
{
    const auto socket = std::make_shared<Socket>(accept4(listener, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
    // A refused socket closes when the last pointer to it goes, at the end of this function.
    if (*socket && IsSameUser(*socket))
        WatchSocket(socket, ReadPacket);
    else if (*socket) {
        LOG_FIRST_N(WARNING, 1) << "ForeignMessages::AcceptConnection refused another user";
    }
    return G_SOURCE_CONTINUE;
}

std::string Listen()
{
    std::random_device random;
    const std::string name = "vemo-windows-" + std::to_string(getpid()) + "-" + std::to_string(random());
    // SOCK_SEQPACKET keeps the borders between records, so one recvmsg yields exactly one message.
    const auto socket = std::make_shared<Socket>(::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    sockaddr_un address;
    const socklen_t size = MakeAddress(name, address);
    if (!*socket || bind(socket->Get(), reinterpret_cast<sockaddr*>(&address), size) != 0 ||
        listen(socket->Get(), 64) != 0) {
        PLOG(ERROR) << "ForeignMessages::Listen no messages from other processes";
        return {};
    }
    WatchSocket(socket, AcceptConnection);
    return name;
}

// ---- Sending

std::string ChannelOf(HWND window)
{
    const ::Window id = ToId(window);
    return id && IsConnected() ? ReadText(id, GetServer().atoms.VEMO_CHANNEL, XA_STRING) : std::string();
}

Socket Connect(const std::string& channel)
{
    sockaddr_un address;
    const socklen_t size = MakeAddress(channel, address);
    Socket socket(::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    if (socket && connect(socket.Get(), reinterpret_cast<sockaddr*>(&address), size) == 0 && IsSameUser(socket))
        return socket;
    return {};
}

// Does not wait: if the receiver's queue is full, it fails like a broken connection.
bool SendPacket(const Socket& socket, const Packet& packet, std::string_view bytes)
{
    iovec parts[] = {{const_cast<Packet*>(&packet), sizeof packet}, {const_cast<char*>(bytes.data()), bytes.size()}};
    msghdr message{};
    message.msg_iov = parts;
    message.msg_iovlen = 2;
    return sendmsg(socket.Get(), &message, MSG_NOSIGNAL) != -1;
}

Packet MakePacket(HWND window, UINT message, WPARAM wParam, LPARAM lParam, bool wants_answer)
{
    return {reinterpret_cast<std::uint64_t>(window), wParam, static_cast<std::uint64_t>(lParam), message, wants_answer};
}

} // namespace

namespace x11 {

std::string ChannelName()
{
    // Listens on the first call only; a failure is kept too, as an empty name.
    static const std::string name = Listen();
    return name;
}

bool TakesMessages(HWND window)
{
    return !ChannelOf(window).empty();
}

bool PostForeign(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    const std::string channel = ChannelOf(window);
    if (channel.empty())
        return false;
    // A press that the other process is to turn into a move of its window: it must be able to grab the pointer.
    if (message == WM_NCLBUTTONDOWN) {
        XUngrabPointer(TheDisplay(), CurrentTime);
        // The packet takes another way than X requests and could overtake the ungrab, so wait
        // until the server has done it.
        XSync(TheDisplay(), False);
    }
    const Packet packet = MakePacket(window, message, wParam, lParam, false);
    std::lock_guard lock(messages_mutex);
    Socket& socket = connections[channel];
    if (!socket)
        socket = Connect(channel);
    if (socket && SendPacket(socket, packet, {}))
        return true;
    // The message is not tried again, but the next post to this channel connects anew.
    connections.erase(channel);
    return false;
}

// Blocks the calling thread without dispatching its messages. After a timeout the result is false,
// though the window may still handle the message.
bool SendForeign(HWND window, UINT message, WPARAM wParam, LPARAM lParam, std::string_view bytes, int milliseconds,
                 LRESULT* result)
{
    const std::string channel = ChannelOf(window);
    if (channel.empty() || bytes.size() > MostBytes)
        return false;
    const Socket socket = Connect(channel);
    if (!socket || !SendPacket(socket, MakePacket(window, message, wParam, lParam, true), bytes))
        return false;
    pollfd waiting{socket.Get(), POLLIN, 0};
    std::int64_t answer = 0;
    if (poll(&waiting, 1, milliseconds) <= 0 || recv(socket.Get(), &answer, sizeof answer, 0) != sizeof answer)
        return false;
    if (result)
        *result = answer;
    return true;
}

} // namespace x11

void AllowForeignMessages(UINT first, UINT last)
{
    allowed.emplace_back(first, last);
}

bool SendCopyData(HWND window, HWND sender, const COPYDATASTRUCT& data, int milliseconds, LRESULT* result)
{
    const auto wParam = reinterpret_cast<WPARAM>(sender);
    if (IsReachable(window))
        return SendMessageTimeout(window, WM_COPYDATA, wParam, reinterpret_cast<LPARAM>(&data), milliseconds, result);
    // SendForeign leaves the result alone when it fails, so it gets a defined value first.
    if (result)
        *result = 0;
    return SendForeign(window, WM_COPYDATA, wParam, static_cast<LPARAM>(data.dwData),
                       {static_cast<const char*>(data.lpData), data.cbData}, milliseconds, result);
}

namespace {

// Compares the class name with the instance part of WM_CLASS, not the class part. An empty title
// fits every window.
bool Fits(::Window id, const std::string& class_name, const std::string& title)
{
    Display* display = TheDisplay();
    XClassHint names{};
    if (!XGetClassHint(display, id, &names))
        return false;
    bool fits = names.res_name && class_name == names.res_name;
    XFree(names.res_name);
    XFree(names.res_class);
    if (fits && !title.empty()) {
        char* text = nullptr;
        fits = XFetchName(display, id, &text) && title == text;
        if (text)
            XFree(text);
    }
    return fits;
}

// The window manager puts up to two windows of its own around ours, and pop-ups lie in those.
::Window FindBelow(::Window parent, int depth, const std::string& class_name, const std::string& title)
{
    ::Window root;
    ::Window above;
    ::Window* children = nullptr;
    unsigned count = 0;
    if (!XQueryTree(TheDisplay(), parent, &root, &above, &children, &count) || !children)
        return NoXid;
    // Copied so that the list of Xlib can be freed before the recursion and the early returns.
    const std::vector<::Window> all(children, children + count);
    XFree(children);
    // X lists children from bottom to top; going backwards finds the topmost match first.
    for (auto id = all.rbegin(); id != all.rend(); ++id) {
        if (Fits(*id, class_name, title))
            return *id;
        // A depth of 4 from the root reaches two frames, our window and a pop-up in it; at 1 the
        // search goes no deeper.
        const ::Window found = depth > 1 ? FindBelow(*id, depth - 1, class_name, title) : NoXid;
        if (found)
            return found;
    }
    return NoXid;
}

} // namespace

HWND FindWindow(const std::wstring& class_name, const std::wstring& title)
{
    if (!OpenDisplay())
        return nullptr;
    return ToHandle(FindBelow(GetServer().root, 4, ToUtf8(class_name), ToUtf8(title)));
}

} // namespace platform
