#pragma once

#include <functional>

#include "platform/window/Types.h"
#include "platform/window/Window.h"
#include "uikit/controls/Box.h"
#include "uikit/core/Window.h"

// What nobody asked for (news, prompts, offers, reminders, the end of a trial) waits until the viewer is at its window.
// It never takes the screen or the keys from a film, from another program or from what is being typed.

// Shown and not minimised.
bool IsOnScreen(HWND window);
// On the screen, and the viewer works with it or with a window over it.
bool IsInFront(HWND window);

// Whether something may open over this window by itself now: it is in front, nothing else lies over it, no drop-down
// either, nobody types or is in a field, and nothing is being dragged.
bool MayInterrupt(HWND window);

// Calls the function as soon as that is so: at once, or after a while. Never when the window has gone.
//
//     ShowUninvited(GetMainInterface()->GetHWND(), ToWeakCallback([this] { ShowOffer(); }));
void ShowUninvited(HWND over, std::function<void()> show);
// The same for what takes no keys and stays until it is answered: the window need only be on the screen.
void ShowOnceSeen(HWND over, std::function<void()> show);
// The same for what goes on in the window itself: it is in front, or stays above the others.
void ShowOnceOnTop(HWND window, std::function<void()> show);
// The same for what follows on what the viewer sees or hears, as the next episode does.
void ShowOnceLetGo(HWND window, std::function<void()> show);

// The viewer is at some window of the client, a dialog too, and does not type. For what concerns whatever they do
// there.
bool IsViewerHere();
void ShowOnceHere(std::function<void()> show);

// Now: what changes in what the viewer sees.
void ShowByItself(const std::function<void()>& show);

// While a function above shows something: a window that opens now comes by itself.
bool IsUninvited();

// What shows for a while only and can be clicked ends by these. It stays for two more seconds while the mouse is on its
// way over it, and for half a second after its end a click there does nothing: it would hit what lies below.
void EndAfter(ui::Window& window, int milliseconds, std::function<void()> end);
void EndByItself(ui::Window& window, std::function<void()> end);
bool MayGo(const ui::UiRect& place); // for a part of a window, which asks again

// What comes, goes or changes places by itself must not come under a click that was on its way to something else. A
// window in which that has just happened, or which has just opened, hears no click and no key for half a second.
// Only inside of what a function above shows: all else counts as asked for by the viewer, and holds nothing.
void HoldClicks(HWND window);
// The same for clicks on a part of a window in which something has moved, whoever asked for it.
void HoldClicks(ui::Box& part);
