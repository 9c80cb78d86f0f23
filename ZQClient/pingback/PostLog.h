#pragma once

#include "ZQClient/pingback/PingbackEvents.h"

#include <string>

namespace pingback {

// The one door through which a usage event leaves the client. Returns at once; the event is sent later, together with
// others. Without an address and a key in service.json nothing is sent. Any thread.
void post_log(const FieldMap& fields);

// Sends what is left and ends the sending, when it was ever begun. Any thread may go on posting meanwhile.
void shutdown_log_post();

// The first IPv4 address under which others reach this computer; empty without one.
std::string GetLocalAddress();

} // namespace pingback
