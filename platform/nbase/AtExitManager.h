#pragma once

#include <functional>

namespace nbase {

// Lives in main. What was registered while it lives runs in its destructor, last registered first.
class AtExitManager {
public:
    AtExitManager();
    ~AtExitManager();
    AtExitManager(const AtExitManager&) = delete;
    AtExitManager& operator=(const AtExitManager&) = delete;

    static void RegisterCallback(std::function<void()> callback);
};

} // namespace nbase
