#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <type_traits>
#include <vector>

#include "platform/nbase/WeakCallback.h"

namespace login {
struct UserInfo;
}

// What a notification carries is said behind each channel: a number, or the address of a record that lives for the
// call only.
enum EventId : int {
    EVENT_ID_PLAYER_STATE_CHANGED = 1,      // the player's new state
    EVENT_ID_PLAY_SPEED_CHANGED = 2,        // flag << 16 | speed * 100
    EVENT_ID_PLAYER_STOPPED = 4,            // 0
    EVENT_ID_PLAYER_SEEKED = 5,             // the new position in seconds
    EVENT_ID_PLAY_STARTED = 6,              // 0
    EVENT_ID_DANMU_SWITCH_CHANGED = 7,      // the new display mode of bullet comments
    EVENT_ID_SUBTITLES_CHANGED = 8,         // 0
    EVENT_ID_LOGIN_WINDOW_SUCCEEDED = 9,    // login::LoginInfo
    EVENT_ID_REGISTER_LOGIN_SUCCEEDED = 10, // std::string, the answer of the registration
    EVENT_ID_USER_INFO_UPDATED = 11,        // std::string, the answer: it does not tell who signs in
    EVENT_ID_LOGIN_VIP_REQUESTED = 12,      // 0; before 13, except when a sign-in is restored, or confirmed later
    EVENT_ID_LOGIN_SUCCEEDED = 13,          // 0; whenever the service has told who is signed in: with each film, too
    EVENT_ID_LOGOUT_PRE = 14,               // login::UserInfo; just before 15
    EVENT_ID_LOGOUT = 15,                   // login::UserInfo; the viewer becomes nobody while it is announced
    EVENT_ID_USER_INFO_UNREACHABLE = 16,    // 1 the service did not answer who the viewer is, 0 it did
    EVENT_ID_LOGIN_STATE_CHANGED = 17,      // 1 signed in, 0 not; comes as often as 13
    EVENT_ID_HOT_SEARCH_LOADED = 18,        // 0
    EVENT_ID_HISTORY_BOX_CHANGED = 19,      // 0
    EVENT_ID_HISTORY_POPUP_HIDDEN = 20,     // 0
    EVENT_ID_HISTORY_CLEARED = 21,          // login::UserInfo
    EVENT_ID_HISTORY_ITEM_DELETED = 22,     // std::vector<channel::HistoryAlbumStruct>
    EVENT_ID_MAIN_WINDOW_RESTORED = 23,     // 0
    EVENT_ID_DOWNLOAD_TASK_ADDED = 24,      // 0
    EVENT_ID_DOWNLOAD_TASK_FINISHED = 25,   // 0
    EVENT_ID_CLIENT_RESTARTING = 26,        // 0
    EVENT_ID_VIEWER_CHANGED = 27,           // ViewerChange; see WhenViewerChanges
    EVENT_ID_FAVOURITE_CHANGED = 28,        // 0; the service has been asked to, and is asked in turn
    EVENT_ID_LOGIN_WINDOW_TAKEN_BACK = 29,  // 0; what 9 announced does not count any more
    EVENT_ID_ORDER_PAID = 30,               // 0; one of the viewer's, and nobody knew of it yet
    EVENT_ID_ORDER_FAILED = 31,             // std::string, its number; its payment has, and another may follow
    EVENT_ID_HISTORY_RENEWED = 32,          // 0; the history here and the service's have exchanged something new
    EVENT_ID_END
};

// Announces changes to whoever cares, on the thread that announces them.
//
// A channel tells its listeners one after another, in the order in which they were added, and stops at the first that
// answers false. Its notifications never overlap: another thread waits, also with adding and removing, so nobody is
// called any more once RemoveListener has returned. A listener itself may do all of that, or open a window that runs a
// loop. One that was made with ToWeakCallback leaves the list by itself when its owner is gone.
class CEventBus {
public:
    using Callback = std::function<bool(void* value)>;

    static CEventBus& Instance();

    // Returns the id to remove it by.
    std::string AddListener(int channel, Callback callback);
    void RemoveListener(int channel, const std::string& id);

    // True when every listener answered true.
    bool Notify(int channel, void* value = nullptr);
    bool NotifyNumber(int channel, std::intptr_t number) { return Notify(channel, reinterpret_cast<void*>(number)); }
    // The number that a listener got.
    static std::intptr_t Number(void* value) { return reinterpret_cast<std::intptr_t>(value); }

private:
    struct Listener {
        std::string id;
        Callback callback;
        bool removed = false;
    };
    struct Channel {
        std::recursive_mutex mutex;
        std::vector<std::shared_ptr<Listener>> listeners;
    };

    std::array<Channel, EVENT_ID_END> channels_;
};

// Listens for as long as the owner lives, and lets those after it hear too. The listener takes the value, or nothing.
template <class Listener>
void WhenAnnounced(const nbase::SupportWeakCallback& owner, int channel, Listener listener)
{
    const auto hear = [listener]([[maybe_unused]] void* value) {
        if constexpr (std::is_invocable_v<Listener>)
            listener();
        else
            listener(value);
        return true;
    };
    CEventBus::Instance().AddListener(channel, owner.ToWeakCallback(hear));
}

// Who watched until now and who does from now on, at sign-in, at sign-out, and when the service tells something new of
// them: another name, or more time as a member. Without anybody the user id is 0.
struct ViewerChange {
    const login::UserInfo& before;
    const login::UserInfo& now;
    bool IsOtherViewer() const; // not only another name or membership
};

// Listens like WhenAnnounced. The listener takes the change, or nothing.
template <class Listener>
void WhenViewerChanges(const nbase::SupportWeakCallback& owner, Listener listener)
{
    WhenAnnounced(owner, EVENT_ID_VIEWER_CHANGED, [listener](void* value) {
        if constexpr (std::is_invocable_v<Listener>)
            listener();
        else
            listener(*static_cast<const ViewerChange*>(value));
    });
}
