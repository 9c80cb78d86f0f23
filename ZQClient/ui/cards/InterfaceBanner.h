#pragma once

#include "ZQClient/data/channel/AlbumStruct.h"
#include "platform/window/Types.h"

// The timer of the main window that turns the carousel on. It rests while the mouse is on a small poster.
inline constexpr UINT kBannerTimer = 103;
inline constexpr UINT kBannerPeriod = 3000; // ms

// Hears which banner of the carousel is shown.
class CInterfaceBanner {
public:
    virtual ~CInterfaceBanner() = default;
    virtual void OnBannerChanged(const channel::BannerItemStruct& item) = 0;
};
