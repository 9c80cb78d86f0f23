/*
 * Recognises fingers and pens among the X events and makes pointer messages or mouse input of
 * them. ReadContact runs on an event as it is read: it rewrites a touch as a mouse event and tells
 * a pen by the raw press shortly before. TranslateContact takes the event when its message is due
 * and follows one contact from press to release. The two keep separate state, since reading may
 * run ahead of handling. After LeaveContactToMouse the rest of the contact is also put back into
 * the input, with the stored press ahead of it.
 */
#include "platform/window/x11/Clicks.h"
#include "platform/window/x11/Subjects.h"

#include <X11/extensions/XInput2.h>

#include <algorithm>
#include <cstdlib>
#include <span>

// From the events of fingers and pens to pointer messages, and to the mouse where nobody wants those. A window that
// asks for touches gets no mouse from the server for them; a pen comes as a mouse, right after a raw event of its
// device.
namespace platform {

using namespace x11;

namespace {

constexpr int Slop = 8;         // pixels that a tap may slide
constexpr Time BusyServer = 50; // milliseconds by which it may date a press later than its raw event

int extension = 0; // its opcode; none when the server does not know touches

struct PressureAxis {
    int number = -1;
    double least = 0;
    double most = 0;
};
std::map<int, PressureAxis> axes; // by device

// As far as the server's events have been read.
struct Pen {
    Time pressed_at = 0; // the window manager may hold the press back for a while
    float pressure = 0;
    bool is_down = false;
} pen;

// As of the message that is handled.
struct Contact {
    HWND window = nullptr;
    XEvent press{};
    bool is_mouse = false;    // and nothing else
    bool is_unwanted = false; // the mouse is to repeat it
    bool has_mouse_press = false;
} contact;
PointerInfo current;

void Select(::Window id, int device, std::initializer_list<int> types)
{
    unsigned char bits[XIMaskLen(XI_LASTEVENT)] = {};
    for (const int type : types)
        XISetMask(bits, type);
    XIEventMask mask{device, sizeof bits, bits};
    XISelectEvents(TheDisplay(), id, &mask, 1);
}

void ReadDevices()
{
    Display* display = TheDisplay();
    const Atom of_pen = XInternAtom(display, "Abs Pressure", False);
    const Atom of_finger = XInternAtom(display, "Abs MT Pressure", False);
    int count = 0;
    const std::unique_ptr<XIDeviceInfo[], decltype(&XIFreeDeviceInfo)> devices(
        XIQueryDevice(display, XIAllDevices, &count), XIFreeDeviceInfo);
    axes.clear();
    for (const XIDeviceInfo& device : std::span(devices.get(), devices ? static_cast<std::size_t>(count) : 0)) {
        bool is_pen = false;
        // A pen is a slave pointer with a pen's pressure axis, no touch class and no relative
        // first axis. Raw events are asked for from such devices alone, because a raw press marks
        // the mouse press after it as a pen's.
        bool is_other = device.use != XISlavePointer;
        for (const XIAnyClassInfo* ability : std::span(device.classes, static_cast<std::size_t>(device.num_classes))) {
            is_other |= ability->type == XITouchClass;
            if (ability->type != XIValuatorClass)
                continue;
            const auto& axis = *reinterpret_cast<const XIValuatorClassInfo*>(ability);
            is_other |= axis.number == 0 && axis.mode != XIModeAbsolute; // a touch pad feels pressure too
            is_pen |= axis.label == of_pen;
            if ((axis.label == of_pen || axis.label == of_finger) && axis.max > axis.min)
                axes[device.deviceid] = {axis.number, axis.min, axis.max};
        }
        if (is_pen && !is_other)
            Select(GetServer().root, device.deviceid, {XI_RawButtonPress, XI_RawMotion});
    }
}

bool KnowsTouches()
{
    static const bool knows = [] {
        int other;
        // The version that we ask for, overwritten by the server's answer; touches came with 2.2.
        int major = 2;
        int minor = 2;
        if (!XQueryExtension(TheDisplay(), "XInputExtension", &extension, &other, &other) ||
            XIQueryVersion(TheDisplay(), &major, &minor) != Success || (major == 2 && minor < 2))
            return false;
        Select(GetServer().root, XIAllDevices, {XI_HierarchyChanged});
        ReadDevices();
        return true;
    }();
    return knows;
}

// An event holds only the axes that have changed.
float ReadPressure(int device, const XIValuatorState& state, float before)
{
    // An unknown device gets an entry with number -1 here, and the earlier pressure stays.
    const PressureAxis axis = axes[device];
    if (axis.number < 0 || axis.number >= state.mask_len * 8 || !XIMaskIsSet(state.mask, axis.number))
        return before;
    // The values are packed, one for each set bit of the mask. With axes 0 and 2 present, axis 2
    // is the second value; 512 in a range of 0 to 1024 gives 0.5.
    const double* value = state.values;
    for (int number = 0; number < axis.number; ++number)
        value += XIMaskIsSet(state.mask, number) ? 1 : 0;
    return static_cast<float>(std::clamp((*value - axis.least) / (axis.most - axis.least), 0.0, 1.0));
}

XEvent AsMouseEvent(const XIDeviceEvent& touch)
{
    XEvent event{};
    XButtonEvent& mouse = event.xbutton; // a motion begins alike
    mouse.type = touch.evtype == XI_TouchBegin ? ButtonPress
                 : touch.evtype == XI_TouchEnd ? ButtonRelease
                                               : MotionNotify;
    mouse.window = touch.event;
    mouse.subwindow = touch.child;
    mouse.time = touch.time;
    mouse.x_root = static_cast<int>(touch.root_x);
    mouse.y_root = static_cast<int>(touch.root_y);
    // Core events give the state before the event: a press lacks Button1Mask, a motion and a
    // release have it.
    mouse.state = static_cast<unsigned>(touch.mods.effective) | (mouse.type == ButtonPress ? 0 : Button1Mask);
    mouse.button = mouse.type == MotionNotify ? 0 : Button1;
    return event;
}

std::optional<PointerInfo> ReadExtensionEvent(XEvent& event)
{
    static float finger_pressure = 0;
    // A copy, because AsMouseEvent overwrites the event while the cookie's data has still to be
    // freed.
    XGenericEventCookie cookie = event.xcookie;
    if (cookie.extension != extension || !XGetEventData(TheDisplay(), &cookie))
        return std::nullopt;
    std::optional<PointerInfo> finger;
    if (cookie.evtype == XI_HierarchyChanged) {
        ReadDevices();
    } else if (cookie.evtype == XI_RawButtonPress || cookie.evtype == XI_RawMotion) {
        const auto& raw = *static_cast<XIRawEvent*>(cookie.data);
        if (cookie.evtype == XI_RawButtonPress)
            pen.pressed_at = raw.time;
        pen.pressure = ReadPressure(raw.deviceid, raw.valuators, pen.pressure);
    } else if (const auto& touch = *static_cast<XIDeviceEvent*>(cookie.data); touch.flags & XITouchEmulatingPointer) {
        // Fingers that do not emulate the pointer never get here and are dropped. The event comes
        // through a master device, so sourceid is what names the physical one with the axis.
        finger_pressure = ReadPressure(touch.sourceid, touch.valuators, finger_pressure);
        finger = {PointerType::Touch, finger_pressure};
        event = AsMouseEvent(touch);
    }
    XFreeEventData(TheDisplay(), &cookie);
    return finger;
}

std::optional<PointerInfo> ReadPenEvent(const XEvent& event)
{
    const bool is_button =
        (event.type == ButtonPress || event.type == ButtonRelease) && event.xbutton.button == Button1;
    if (!is_button && event.type != MotionNotify)
        return std::nullopt;
    // A raw press at 10000 and a press at 10030 make a pen. The exchange uses the raw time up, so
    // a later mouse press without one is measured from 0 and fails the test.
    if (event.type == ButtonPress)
        pen.is_down = event.xbutton.time - std::exchange(pen.pressed_at, 0) <= BusyServer;
    else if (!(event.xbutton.state & Button1Mask))
        pen.is_down = false;
    // A release still has Button1Mask in its state, so it counts as the pen's; the next motion
    // without the button ends it.
    return pen.is_down ? std::optional(PointerInfo{PointerType::Pen, pen.pressure}) : std::nullopt;
}

void RepeatAsMouse(const XEvent& event)
{
    const XButtonEvent& press = contact.press.xbutton;
    const int way =
        std::max(std::abs(event.xbutton.x_root - press.x_root), std::abs(event.xbutton.y_root - press.y_root));
    // A contact that goes from (100, 100) to (105, 103) has slid 5 and may still be a tap; at
    // (109, 103) it has slid 9 and the press goes out. A release passes in any case, so a tap
    // becomes a press and a release.
    if (event.type == MotionNotify && !contact.has_mouse_press && way < Slop)
        return;
    PutInputFirst(event);
    // Put in after the event, so that it comes out ahead of it.
    if (!std::exchange(contact.has_mouse_press, true))
        PutInputFirst(contact.press);
}

} // namespace

namespace x11 {

void WatchTouches(::Window id)
{
    // The server accepts these three types only together.
    if (KnowsTouches())
        Select(id, XIAllMasterDevices, {XI_TouchBegin, XI_TouchUpdate, XI_TouchEnd});
}

std::optional<PointerInfo> ReadContact(XEvent& event)
{
    return event.type == GenericEvent ? ReadExtensionEvent(event) : ReadPenEvent(event);
}

bool TranslateContact(XEvent& event, const PointerInfo& info, MSG& message)
{
    if (event.type == ButtonPress) {
        // An earlier contact without a release ends first; the handler that hears of it may
        // destroy windows, so FindTouched looks afterwards.
        AbandonContact();
        const HWND window = FindTouched(event);
        const Record source = FindById(event.xany.window);
        contact = {.window = window ? window : source ? source->handle : nullptr, .press = event, .is_mouse = !window};
    }
    current = info;
    // Kept aside, since a release clears the contact before the message is made.
    const HWND window = contact.window;
    const bool is_mouse = contact.is_mouse;
    if (contact.is_unwanted)
        RepeatAsMouse(event);
    if (event.type == ButtonRelease)
        contact = {};
    if (is_mouse)
        return TranslateMouse(event, message);
    const UINT kind = event.type == ButtonPress     ? WM_POINTERDOWN
                      : event.type == ButtonRelease ? WM_POINTERUP
                                                    : WM_POINTERUPDATE;
    if (event.type == ButtonRelease)
        GetClicks().Release(static_cast<std::uint32_t>(event.xbutton.time));
    const bool is_second = event.type == ButtonPress && GetClicks().IsSecond();
    message = {window, kind, is_second, MAKELPARAM(event.xbutton.x_root, event.xbutton.y_root)};
    return window != nullptr;
}

void LeaveContactToMouse()
{
    // Without a contact this changes nothing. The stored press is not repeated at once, but with
    // the first event that RepeatAsMouse lets through.
    contact.is_unwanted = contact.window != nullptr;
}

void AbandonContact()
{
    // Cleared before the message is sent, so a handler that comes back here finds the old contact
    // gone.
    const Contact lost = std::exchange(contact, {});
    if (!lost.is_mouse)
        SendMessage(lost.window, WM_POINTERCAPTURECHANGED, 0, 0);
}

bool IsFingerDown()
{
    // The type outlives the release, so the contact's window decides.
    return current.type == PointerType::Touch && Find(contact.window);
}

} // namespace x11

PointerInfo GetPointerInfo()
{
    return current;
}

} // namespace platform
