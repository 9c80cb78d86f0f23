#pragma once

#include <map>
#include <mutex>
#include <string>

#include "platform/nbase/WeakCallback.h"

// What a window offers to the rest of the client.
class CInterface {
public:
    virtual ~CInterface() = default;
    virtual bool IsAvailable() { return true; }
    virtual bool IsActive() { return true; }
};

// Where windows find one another by name: "main", "login", "player". It owns none of them: an owner unregisters
// before it dies, when no other thread uses it any more.
class CInterfaceComponent : public nbase::SupportWeakCallback {
public:
    static CInterfaceComponent& GetInstance();

    // False when the name was ever registered: a name is never given twice.
    bool Register(const std::string& name, CInterface* object);
    bool Unregister(const std::string& name);
    CInterface* Find(const std::string& name);

private:
    std::mutex mutex_;
    std::map<std::string, CInterface*> interfaces_;
};

// Null when the name is not registered, or as something else.
template <class Interface>
Interface* FindInterface(const std::string& name)
{
    return dynamic_cast<Interface*>(CInterfaceComponent::GetInstance().Find(name));
}
