/*
 * Keeps a map from names to plain pointers under one mutex; Register fills it and Find reads it.
 */
#include "ZQClient/core/InterfaceComponent.h"

CInterfaceComponent& CInterfaceComponent::GetInstance()
{
    static CInterfaceComponent& component = *new CInterfaceComponent;
    return component;
}

bool CInterfaceComponent::Register(const std::string& name, CInterface* object)
{
    std::lock_guard lock(mutex_);
    return interfaces_.emplace(name, object).second;
}

bool CInterfaceComponent::Unregister(const std::string& name)
{
    std::lock_guard lock(mutex_);
    const auto found = interfaces_.find(name);
    if (found == interfaces_.end())
        return false;
    // The entry stays, with a null pointer, so emplace in Register refuses the name from now on
    // and Find returns null for it.
    found->second = nullptr;
    return true;
}

CInterface* CInterfaceComponent::Find(const std::string& name)
{
    std::lock_guard lock(mutex_);
    const auto found = interfaces_.find(name);
    return found == interfaces_.end() ? nullptr : found->second;
}
