#pragma once

#include <string>

// What a second start asks of the running client.
namespace ipc {

// Written with data::ToJson.
struct IPCMessage {
    std::string cmd;   // one of those below
    std::string param; // for kPlay the path of the file
};

inline constexpr char kOpen[] = "open";
inline constexpr char kPlay[] = "play";
inline constexpr char kCancelVip[] = "get_uninstaller_cancel_vip";

// Empty when the text is no such message.
IPCMessage parse(const std::string& text);

// The address of the running client: a socket in the runtime folder, and its main window where that does not answer.
inline constexpr char kSocketName[] = "Vemo_VIDEO_PC_CLIENT";
inline constexpr wchar_t kMainWindowClass[] = L"VemoClientMainFrame";
inline constexpr wchar_t kMainWindowTitle[] = L"Vemo";
inline constexpr wchar_t kPlayerWindowClass[] = L"ZQClientPlayerUI"; // its title is the film's
inline constexpr std::size_t kLongestMessage = 4096;

} // namespace ipc

// Takes the requests of second starts. Called on the server's thread, so it only posts; false refuses.
class CIPCHandler {
public:
    virtual ~CIPCHandler() = default;
    virtual bool HandleIPCMessage(const std::string& message) = 0;
};
