#pragma once

#include <atomic>
#include <memory>
#include <thread>

namespace desktop {

// The input method of the test's desktop, for as long as this lives. It keeps the letters that it hears: they make a
// word, which space writes as "中" and which is lost with the focus. It ends like one that crashes, also in the middle
// of a word.
class InputMethod {
public:
    InputMethod();
    ~InputMethod();
    InputMethod(const InputMethod&) = delete;
    InputMethod& operator=(const InputMethod&) = delete;

    int GetKeyCount() const { return keys_; } // so many letters it has heard

private:
    struct Server;

    std::atomic<int> keys_ = 0;
    std::unique_ptr<Server> server_;
    std::jthread thread_; // a client waits for its answers
};

} // namespace desktop
