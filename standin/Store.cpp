/*
 * Holds the service's state as one JSON object and writes it to its file as a whole. Construction
 * and Clear both end in AddParts, so the five parts exist before anyone works with the state.
 */
#include "standin/Store.h"

#include <glog/logging.h>

#include "standin/Common.h"

namespace standin {

namespace json = boost::json;

Store::Store(std::filesystem::path file) : file_(std::move(file))
{
    if (std::filesystem::exists(file_))
        state_ = json::parse(ReadWhole(file_)).as_object();
    AddParts();
}

void Store::Clear()
{
    // The lock is held here and state is state_ itself, so AddParts may work on the member
    // directly; calling Change or Look from inside would lock the mutex twice.
    Change([this](json::object& state) {
        state.clear();
        AddParts();
    });
}

void Store::AddParts()
{
    for (const char* part : {"users", "tokens", "codes", "orders", "scans"}) {
        if (!state_.contains(part))
            state_[part] = json::object();
    }
}

void Store::Save() noexcept
{
    // Change saves from a destructor, which no exception may leave. After a failed write the
    // change lives on in memory only.
    try {
        WriteWhole(file_, json::serialize(state_));
    } catch (const std::exception& problem) {
        LOG(ERROR) << "Store::Save " << problem.what();
    }
}

} // namespace standin
