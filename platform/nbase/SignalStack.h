#pragma once

#include <csignal>
#include <cstddef>
#include <memory>

namespace nbase {

// Gives the calling thread a second stack for signal handlers, so that a crash handler can still work when the thread's
// own stack has overflowed.
class SignalStack {
public:
    SignalStack()
    {
        stack_t present = {};
        if (sigaltstack(nullptr, &present) != 0 || !(present.ss_flags & SS_DISABLE))
            return; // a sanitizer has given it one
        memory_ = std::make_unique_for_overwrite<std::byte[]>(kSize);
        const stack_t own = {memory_.get(), 0, kSize};
        sigaltstack(&own, nullptr);
    }
    ~SignalStack()
    {
        const stack_t none = {nullptr, SS_DISABLE, 0};
        if (memory_)
            sigaltstack(&none, nullptr);
    }
    SignalStack(const SignalStack&) = delete;
    SignalStack& operator=(const SignalStack&) = delete;

private:
    static constexpr std::size_t kSize = 64 * 1024;
    std::unique_ptr<std::byte[]> memory_;
};

} // namespace nbase
