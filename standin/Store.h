#pragma once

#include <filesystem>
#include <mutex>

#include <boost/json.hpp>

namespace standin {

// What the service remembers of its users: accounts, history, favourites, orders and so on. One file, replaced
// as a whole after every change.
class Store {
public:
    explicit Store(std::filesystem::path file);

    // Runs "use" alone with the state; what it changed is kept before anyone is told.
    template <typename Use>
    auto Change(Use use)
    {
        const std::lock_guard lock(mutex_);
        struct Keeper {
            Store* store;
            ~Keeper() { store->Save(); }
        } keeper{this};
        return use(state_);
    }

    template <typename Use>
    auto Look(Use use)
    {
        const std::lock_guard lock(mutex_);
        return use(state_);
    }

    void Clear(); // as on the first day

private:
    void AddParts();
    void Save() noexcept;

    std::filesystem::path file_;
    std::mutex mutex_;
    boost::json::object state_;
};

} // namespace standin
