/*
 * Gives the tests a window that fills itself with one colour and records the messages it receives,
 * so that a test can check both the record and the screen. Creation hands the object's address to
 * the window procedure, which stores it on the handle at WM_NCCREATE and looks it up for later
 * messages. A message is recorded first and then offered to the test's handler; painting and the
 * default procedure follow only if the handler returns false.
 */
#pragma once

#include <cairo.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

#include "platform/window/Window.h"
#include "tests/desktop/Desktop.h"

// The desktop of the file's process.
inline desktop::Desktop& TheDesktop()
{
    // Made at the first call and kept until the process ends. Because the function is inline, the
    // source files of one program share this object.
    static desktop::Desktop screen;
    return screen;
}

// A window of one colour that notes its messages.
class TestWindow {
public:
    using Handler = std::function<bool(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)>;

    // The colour is premultiplied ARGB.
    explicit TestWindow(const RECT& place, std::uint32_t color = 0xFF3DDBC4, UINT style = WS_POPUP,
                        UINT extended_style = 0, HWND parent = nullptr, bool double_clicks = false)
        : color_(color)
    {
        // Messages arrive inside this call, when the members already have their initial values.
        // The returned handle is not needed, since WM_NCCREATE has stored it.
        platform::CreateWindow({L"TestWindow", Handle, double_clicks}, L"test", style, extended_style, place, parent,
                               this);
    }
    // Messages sent during the destruction still find the members alive. If the window went
    // earlier, WM_NCDESTROY has cleared handle_, and null is passed in place of a stale handle.
    ~TestWindow() { platform::DestroyWindow(handle_); }
    // The window keeps this object's address, so the object must stay where it was made.
    TestWindow(const TestWindow&) = delete;
    TestWindow& operator=(const TestWindow&) = delete;

    operator HWND() const { return handle_; }
    HWND LastHandle() const { return last_handle_; }

    void Show() { platform::ShowWindow(handle_, SW_SHOW); }
    void SetColor(std::uint32_t color)
    {
        color_ = color;
        platform::InvalidateRect(handle_, nullptr);
    }
    bool Got(UINT message) const
    {
        return std::any_of(messages.begin(), messages.end(), [&](const MSG& m) { return m.message == message; });
    }
    // The reference points into messages and holds until the next message is recorded or the list
    // is cleared. For a message that has not come it is a default MSG, so a test can poll a field
    // without asking Got first.
    const MSG& Last(UINT message) const
    {
        static const MSG none;
        const auto found =
            std::find_if(messages.rbegin(), messages.rend(), [&](const MSG& m) { return m.message == message; });
        return found == messages.rend() ? none : *found;
    }
    // Repeats are kept: down, up, down, up gives four entries, so a doubled message shows in a
    // comparison.
    std::vector<UINT> Order(std::initializer_list<UINT> of_interest) const
    {
        std::vector<UINT> order;
        for (const MSG& m : messages) {
            if (std::count(of_interest.begin(), of_interest.end(), m.message))
                order.push_back(m.message);
        }
        return order;
    }

    std::vector<MSG> messages;
    Handler handler; // answers before the default

private:
    static LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
    {
        if (message == WM_NCCREATE) {
            auto* self = static_cast<TestWindow*>(reinterpret_cast<CREATESTRUCT*>(lParam)->lpCreateParams);
            self->handle_ = self->last_handle_ = window;
            platform::SetWindowData(window, self);
        }
        auto* self = static_cast<TestWindow*>(platform::GetWindowData(window));
        // Before WM_NCCREATE the handle has no object yet, so such messages go unrecorded.
        if (!self)
            return platform::DefaultWindowProcedure(window, message, wParam, lParam);
        self->messages.push_back({window, message, wParam, lParam});
        LRESULT result = 0;
        // A handler that deletes this object must return true, because the lines after this one
        // use self.
        if (self->handler && self->handler(message, wParam, lParam, result))
            return result;
        if (message == WM_PAINT)
            self->Paint();
        if (message == WM_NCDESTROY)
            self->handle_ = nullptr;
        return platform::DefaultWindowProcedure(window, message, wParam, lParam);
    }

    void Paint()
    {
        const RECT area = platform::GetClientRect(handle_);
        if (area.right == 0 || area.bottom == 0)
            return;
        const std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> surface(
            cairo_image_surface_create(CAIRO_FORMAT_ARGB32, area.right, area.bottom), cairo_surface_destroy);
        cairo_surface_flush(surface.get());
        auto* pixels = reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(surface.get()));
        // One run covers the whole image, as ARGB32 rows have no padding: 200 by 150 makes 30000
        // pixels. Cairo requires the flush before such direct writing and the dirty mark after it.
        std::fill_n(pixels, static_cast<std::ptrdiff_t>(area.right) * area.bottom, color_);
        cairo_surface_mark_dirty(surface.get());
        platform::PresentSurface(handle_, surface.get(), platform::GetUpdateRect(handle_));
    }

    HWND handle_ = nullptr;
    HWND last_handle_ = nullptr;
    std::uint32_t color_;
};
