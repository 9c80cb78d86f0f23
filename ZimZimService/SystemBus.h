#pragma once

#include <systemd/sd-bus.h>

#include <memory>
#include <string>

namespace ZQTVService {

// A connection to the system's bus, on which systemd and logind answer. For one thread.
class SystemBus {
public:
    struct Object {
        const char* owner;
        std::string path;
        const char* interface;
    };

    SystemBus();

    explicit operator bool() const { return bus_ != nullptr; }
    int GetError() const { return error_; } // the errno of what failed last

    // Types and values as sd_bus_message_append takes them.
    template <typename... Values>
    bool Call(const Object& object, const char* method, const char* types = "", Values... values)
    {
        sd_bus_message* reply = nullptr;
        const int result = sd_bus_call_method(bus_.get(), object.owner, object.path.c_str(), object.interface, method,
                                              nullptr, &reply, types, values...);
        reply_.reset(reply);
        return Check(result);
    }

    // From the answer of the last call, as sd_bus_message_read does. Texts last until the next call.
    template <typename... Places>
    bool Read(const char* types, Places... places)
    {
        return Check(sd_bus_message_read(reply_.get(), types, places...));
    }

    template <typename... Places>
    bool GetProperty(const Object& object, const char* name, const char* type, Places... places)
    {
        return Call({object.owner, object.path, "org.freedesktop.DBus.Properties"}, "Get", "ss", object.interface,
                    name) &&
               Read("v", type, places...);
    }

private:
    bool Check(int result);

    std::unique_ptr<sd_bus, decltype(&sd_bus_flush_close_unref)> bus_{nullptr, sd_bus_flush_close_unref};
    std::unique_ptr<sd_bus_message, decltype(&sd_bus_message_unref)> reply_{nullptr, sd_bus_message_unref};
    int error_ = 0;
};

} // namespace ZQTVService
