#pragma once

#include <string>

using GDBusConnection = struct _GDBusConnection;
using GMainContext = struct _GMainContext;

namespace desktop {

// The tray of the test's desktop, for as long as this lives. It needs no message loop.
class Tray {
public:
    Tray();
    ~Tray();
    Tray(const Tray&) = delete;
    Tray& operator=(const Tray&) = delete;

    bool HasIcon();
    // On the icon that came last.
    void Click() { Call("Activate"); }
    void RightClick() { Call("ContextMenu"); }

private:
    void Call(const char* method);

    GMainContext* context_;
    GDBusConnection* bus_ = nullptr;
    std::string icon_owner_;
    std::string icon_path_;
};

} // namespace desktop
