#pragma once

#include "player/ArrivalMeter.h"

// Whether a film still comes. It hears what the engine tells of a stream, looks once a second, and knows no window.
//
// Patience is counted in looks: while a machine sleeps nobody looks, and nothing is late.
class CStreamWatch {
public:
    // The engine is about to get the address. While bytes arrive, the first picture may take so many looks.
    void Begin(int position_ms, int longest_start);
    void OnOpened() { is_open_ = true; }               // the engine knows the film
    void OnBuffering(int hundredths, int position_ms); // of a percent, on the way to that place
    void OnPicture();                                  // the film has moved on
    void ExpectNothing() { silence_ = 0; }             // it pauses, or nobody has asked for it yet
    void Look();                                       // once a second

    int Silence() const { return silence_; } // looks without any news
    // A film that can't be sought is read from where it is up to the place. The buffer ends there, and fills as slowly.
    bool TakesTooLong() const;
    // Until that buffer begins to fill, the engine hears of no other place.
    bool GoesAstray(int wished_ms) const;

private:
    player::ArrivalMeter arrivals_;
    int longest_start_ = 0; // 0: the picture has come
    int looks_ = 0;
    int silence_ = 0;
    int buffers_since_ = 0; // the look at that moment
    int buffering_ = 0;     // looks that it took until now
    int buffered_ = 0;
    int way_to_ms_ = 0;
    bool is_open_ = false;
};
