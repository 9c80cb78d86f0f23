/*
 * Packs the names of a button and its module into one event and sends it.
 */
#include "ZQClient/ui/player/PlayerClick.h"

#include "ZQClient/pingback/Pingback.h"

void SendPlayerClick(const char* button, const char* module)
{
    PingbackEvent2 event("UM_Event_RealplayerClick");
    event.buttonName = button;
    event.place = module;
    pingback::SendButtonModularClick(event);
}
