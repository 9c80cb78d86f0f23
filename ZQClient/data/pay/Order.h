#pragma once

#include <cstdint>
#include <string>

namespace pay {

// An order of membership, as the local database keeps it. Times are milliseconds of the service's clock.
struct Order {
    std::string orderSn;
    std::uint64_t userId = 0;
    std::int64_t made = 0;
    std::int64_t expireTime = 0; // of the membership that the account had then, or has since got by another order
    bool is_paid = false;        // the service has said so
};

} // namespace pay
