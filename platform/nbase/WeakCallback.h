#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

// Callbacks that do nothing once their owner is gone.
//
//     class Page : public virtual nbase::SupportWeakCallback { ... };
//     loader.Load(path, page->ToWeakCallback([page](bool ok) { page->Show(ok); }));
//
// Whether the owner lives is tested when the callback runs, on the thread that runs it.
namespace nbase {

using WeakFlag = std::weak_ptr<void>;

// What a std::function made from ToWeakCallback holds; IsExpired finds it there.
template <typename Signature>
class WeakCallback;

template <typename Result, typename... Arguments>
class WeakCallback<Result(Arguments...)> {
public:
    WeakCallback(WeakFlag owner, std::function<Result(Arguments...)> function)
        : owner_(std::move(owner)), function_(std::move(function))
    {
    }

    bool Expired() const { return owner_.expired(); }

    // A callback without its owner gives what the result type is by default: false for a bool.
    Result operator()(Arguments... arguments) const
    {
        if (owner_.expired())
            return Result();
        return function_(std::forward<Arguments>(arguments)...);
    }

private:
    WeakFlag owner_;
    std::function<Result(Arguments...)> function_;
};

// The result of ToWeakCallback: becomes a std::function of whatever signature is asked for.
template <typename Function>
class WeakBinding {
public:
    WeakBinding(WeakFlag owner, Function function) : owner_(std::move(owner)), function_(std::move(function)) {}

    template <typename Result, typename... Arguments>
    operator std::function<Result(Arguments...)>() const
    {
        return WeakCallback<Result(Arguments...)>(owner_, function_);
    }

private:
    WeakFlag owner_;
    Function function_;
};

// True when the function was made by ToWeakCallback and its owner is gone.
template <typename Signature>
bool IsExpired(const std::function<Signature>& function)
{
    const auto* weak = function.template target<WeakCallback<Signature>>();
    return weak && weak->Expired();
}

// A flag that is cancelled and used again, for a timer or an animation of its owner.
class WeakCallbackFlag {
public:
    WeakCallbackFlag() = default;
    WeakCallbackFlag(const WeakCallbackFlag&) {}
    WeakCallbackFlag& operator=(const WeakCallbackFlag&) { return *this; }

    // Callbacks made so far do nothing from now on.
    void Cancel() { flag_.reset(); }
    // True from the first callback until Cancel. Whoever asks whether something is under way cancels when it has ended.
    bool HasUsed() const { return flag_ != nullptr; }

    WeakFlag GetWeakFlag()
    {
        if (!flag_)
            flag_ = std::make_shared<char>();
        return flag_;
    }

    template <typename Function>
    WeakBinding<std::decay_t<Function>> ToWeakCallback(Function&& function)
    {
        return {GetWeakFlag(), std::forward<Function>(function)};
    }

private:
    std::shared_ptr<void> flag_;
};

// The base of every object that hands out callbacks to itself. A copy is an owner of its own.
class SupportWeakCallback {
public:
    SupportWeakCallback() = default;
    SupportWeakCallback(const SupportWeakCallback&) {}
    SupportWeakCallback& operator=(const SupportWeakCallback&) { return *this; }
    virtual ~SupportWeakCallback() = default;

    // Any thread may ask.
    WeakFlag GetWeakFlag() const { return alive_; }

    template <typename Function>
    WeakBinding<std::decay_t<Function>> ToWeakCallback(Function&& function) const
    {
        return {GetWeakFlag(), std::forward<Function>(function)};
    }

private:
    std::shared_ptr<void> alive_ = std::make_shared<char>();
};

} // namespace nbase
