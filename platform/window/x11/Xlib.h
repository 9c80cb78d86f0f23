#pragma once

// X11's headers without the macro that clashes with our own names.
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#undef None // a word that others use

inline constexpr XID NoXid = 0;
