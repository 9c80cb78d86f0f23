#pragma once

#include "platform/window/Messages.h"

// What a player posts to its anchor window.

// wParam is the position, lParam the media's length, both in milliseconds; 0 where it states none.
inline constexpr UINT UWM_PLAYER_TIME_CHANGED = WM_APP + 201;
// lParam is a PlayerState. With Ended and Failed, wParam is 0 or the engine's error text: an array of char that the
// receiver frees with delete[].
inline constexpr UINT UWM_PLAYER_STATE_CHANGED = WM_APP + 202;
// wParam is the progress in hundredths of a percent, 10000 when buffering is over; lParam the milliseconds of the
// system's clock at that moment.
inline constexpr UINT UWM_PLAYER_BUFFERING = WM_APP + 204;
// The desktop's volume control has changed the sound: wParam is how loud it is now, in percent, or whether it is muted.
inline constexpr UINT UWM_PLAYER_VOLUME_CHANGED = WM_APP + 205;
inline constexpr UINT UWM_PLAYER_MUTE_CHANGED = WM_APP + 206;

namespace player {

enum PlayerState : int {
    Playing = 9,
    SubtitleTrackAdded = 10,
    Ended = 17,
    Failed = 19,
    HasCuts = 30, // other films are cut into it: the engine finds a place in it only when it begins there
};

} // namespace player
