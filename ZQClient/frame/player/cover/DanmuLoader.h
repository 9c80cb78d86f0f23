#pragma once

#include <functional>
#include <string>

#include "ZQClient/data/channel/DanmuStruct.h"
#include "platform/nbase/WeakCallback.h"

// Fetches the bullet comments of an episode: its file, through the cache, and the live list. UI thread.
class CDanmuLoader {
public:
    using Callback = std::function<void(const channel::DanmuMap& comments)>;

    // The callback runs for each of the two that comes, unless something else is loaded by then.
    void Load(const std::string& album_id, const std::string& episode_id, bool selection, Callback callback);
    void Cancel() { loading_.Cancel(); }

private:
    nbase::WeakCallbackFlag loading_;
};
