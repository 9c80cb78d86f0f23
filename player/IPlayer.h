#pragma once

#include <string>
#include <vector>

#include "platform/window/Types.h"
#include "player/OnlineMedia.h"
#include "player/Subtitle.h"

namespace player {

// Plays films into a native window of its caller, the anchor window, and tells that window what happens
// (PlayerMessages.h). Times are milliseconds. An int that answers an operation is 1 for done, 0 for refused or nothing
// to do it to: a player has something to work on from a play until the next Stop.
//
// Calls come from one thread at a time. None of them waits long, whatever the network does.
class IPlayer {
public:
    // The window may be none for now, as for previews: they do not keep the screen awake, however long the mouse rests.
    // Without hardware decoding there is no sound either. Answers 1 always: without an engine every play fails.
    virtual int Init(HWND anchor, const std::string& log_file, bool hardware_decoding, int volume) = 0;
    virtual PlayerError Play(const OnlineMedia& media) = 0;
    virtual int Play(const std::string& location) = 0;
    virtual int Start() = 0; // goes on after a pause
    virtual int Pause() = 0;
    virtual int Stop() = 0;
    virtual int SetPositon(float fraction) = 0; // of the length
    virtual SIZE GetResolution() = 0;           // 0 x 0 while unknown
    virtual long GetDuration() = 0;             // 0 while unknown
    virtual long GetTime() = 0;
    virtual void SetTime(long milliseconds) = 0;
    virtual int SetRate(float rate) = 0; // 1 is normal
    virtual float GetRate() = 0;
    virtual int SetVolume(int volume) = 0; // 0 to 100, until the next Stop; then that of Init counts again
    virtual int GetVolume() = 0;
    virtual int AddSubTitle(const std::string& location, bool select) = 0;
    virtual std::vector<Subtitle> GetSubtitleList() = 0; // "no subtitle" first
    // Messages go there from now on; the picture does from the next play after a Stop.
    virtual void SetPlayerAnchorWnd(HWND anchor) = 0;

protected:
    ~IPlayer() = default; // whoever made the object destroys it as what it is
};

} // namespace player
