#include "ZimZimService/SystemBus.h"

namespace ZQTVService {

SystemBus::SystemBus()
{
    sd_bus* bus = nullptr;
    if (Check(sd_bus_open_system(&bus)))
        bus_.reset(bus);
}

bool SystemBus::Check(int result)
{
    if (result < 0)
        error_ = -result;
    return result >= 0;
}

} // namespace ZQTVService
