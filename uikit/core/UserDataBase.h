#pragma once

namespace ui {

// Base of the data that a program attaches to a control; the control owns it and destroys it with itself.
class UserDataBase {
public:
    virtual ~UserDataBase() = default;
};

} // namespace ui
