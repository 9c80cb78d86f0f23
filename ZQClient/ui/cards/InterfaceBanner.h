#pragma once

#include "ZQClient/data/channel/AlbumStruct.h"

// Hears which banner of the carousel is shown.
class CInterfaceBanner {
public:
    virtual ~CInterfaceBanner() = default;
    virtual void OnBannerChanged(const channel::BannerItemStruct& item) = 0;
};
