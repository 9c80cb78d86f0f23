#pragma once

#include <string>

namespace ui {
class Control;
}

// What the layout files of any window may use beside the toolkit's own controls; none for another name.
ui::Control* CreateSharedControl(const std::wstring& name);
