#pragma once

#include <string>

#include "ZQClient/ui/windows/WantedPicture.h"

namespace ui {
class Control;
}

// A viewer's picture, round, as the ground of a control of fixed size. Kept beside the control, in its window or box.
class CHeadImage {
public:
    // The stand-by picture shows until it is there, and for an empty address.
    void Show(ui::Control& control, const std::string& url,
              const std::wstring& stand_by = L"login/quick_login_def_head.svg");
    // For who shows it in another way. Nothing comes for an empty address.
    void Load(const std::string& url, CWantedPicture::ShowPicture show);

private:
    CWantedPicture picture_;
};
