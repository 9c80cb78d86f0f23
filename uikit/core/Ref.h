#pragma once

#include "platform/nbase/WeakCallback.h"
#include "platform/window/Window.h"

namespace ui {

// A control or window that may be gone: then the reference is empty, as it is for a window without a native one.
//
//     ui::Ref<CPlayerSidebarWindow> sidebar_;
//     if (sidebar_)
//         sidebar_->ShowSelector();
//
// A handler may destroy what it was called for, so code that goes on after one holds it like this, too.
template <typename T>
class Ref {
public:
    Ref() = default;
    Ref(T* object) : object_(object)
    {
        if (object)
            flag_ = object->GetWeakFlag();
    }

    T* Get() const
    {
        static_assert(sizeof(T) > 0, "include the header of the class");
        if (flag_.expired())
            return nullptr;
        // A window's object lives for one message more than the window.
        if constexpr (requires { object_->GetHWND(); })
            return platform::IsWindow(object_->GetHWND()) ? object_ : nullptr;
        else
            return object_;
    }
    operator T*() const { return Get(); }
    T* operator->() const { return Get(); }

private:
    T* object_ = nullptr;
    nbase::WeakFlag flag_;
};

} // namespace ui
