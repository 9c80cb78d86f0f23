#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

using GDBusConnection = struct _GDBusConnection;
using GMainLoop = struct _GMainLoop;
using GVariant = struct _GVariant;

namespace desktop {

// The tray of the test's desktop, for as long as this lives.
class Tray {
public:
    enum class Mood { TakesIcons, RefusesIcons };
    explicit Tray(Mood mood = Mood::TakesIcons);
    ~Tray();
    Tray(const Tray&) = delete;
    Tray& operator=(const Tray&) = delete;

    bool HasIcon();
    bool WasOffered() const { return was_offered_; } // an icon
    // On the icon that came last.
    void Click() { Call("Activate"); }
    void RightClick() { Call("ContextMenu"); }
    // Its menu, for a tray that shows that by itself. These run the message loop.
    std::vector<std::string> ReadMenu();
    void Choose(std::size_t entry); // of what was read

private:
    struct Icon {
        std::string owner;
        std::string path;
    };

    void Take(const Icon& icon);
    GVariant* Tell(std::string_view property);
    Icon TheIcon();
    void Call(const char* method);

    const Mood mood_;
    GDBusConnection* bus_ = nullptr;
    GMainLoop* loop_ = nullptr;
    std::thread thread_; // answers also while the test's own thread asks
    std::mutex mutex_;
    Icon icon_;
    std::atomic<bool> was_offered_ = false;
    std::string menu_path_;
    std::vector<int> entries_;
};

} // namespace desktop
