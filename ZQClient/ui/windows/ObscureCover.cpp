/*
 * Ties the cover of the main window to the life of an object: the constructor asks the main
 * interface for it, and Lift has it hidden. The flag says which object still owes the hiding, and
 * it moves along with the object.
 */
#include "ZQClient/ui/windows/ObscureCover.h"

#include <utility>

#include "ZQClient/core/MainInterface.h"

CObscureCover::CObscureCover(bool show_next_on_hide)
{
    CMainInterface* main = GetMainInterface();
    is_up_ = main && main->ShowObscureCoverWindow(show_next_on_hide);
}

CObscureCover::CObscureCover(CObscureCover&& other) noexcept : is_up_(std::exchange(other.is_up_, false)) {}

CObscureCover& CObscureCover::operator=(CObscureCover&& other) noexcept
{
    if (this == &other)
        return *this;
    Lift();
    is_up_ = std::exchange(other.is_up_, false);
    return *this;
}

HWND CObscureCover::GetOwner() const
{
    CMainInterface* main = GetMainInterface();
    if (!main)
        return nullptr;
    const HWND cover = main->GetObscureCoverHwnd();
    return cover ? cover : main->GetHWND();
}

void CObscureCover::SetWindow(HWND window)
{
    if (CMainInterface* main = GetMainInterface())
        main->SetObscureCoverOwner(window);
}

void CObscureCover::Lift()
{
    // The flag falls first, so a second Lift, such as the destructor's, does nothing.
    CMainInterface* main = std::exchange(is_up_, false) ? GetMainInterface() : nullptr;
    if (main)
        main->HideObscureCoverWindow();
}
