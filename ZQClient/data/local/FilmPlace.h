#pragma once

#include <cstdint>
#include <string>

#include "ZQClient/data/channel/HistoryStruct.h"

// A viewer's place in the film that plays: whose it is, how new it is, and whether there is a newer one.
//
//     Of the places on all devices the newest counts, by the moment when somebody last watched there.
//     A place belongs to who watched. Who signs in over a film has watched it, unless they are further on already.
//     A film that has stood long may have been watched on elsewhere. A step from there makes its place no newer.
//
// UI thread.
class FilmPlace {
public:
    using Record = channel::HistoryAlbumStruct;

    void Begin();   // whoever is here now watches it
    void Moved();   // it has just run, or its viewer has chosen another place
    void Stepped(); // its viewer has gone a little on or back

    // Whether its viewer may be elsewhere by now. Who signs in where strangers may watch no further (it was held there)
    // may want to go on from their own place.
    bool MayBeOld(bool after_trial) const;
    const Record* FindNewer(const Record& here, bool after_trial) const; // where to go on instead; null: here
    void Save(Record here);

private:
    bool HasStoodLong() const;
    bool HasNewViewer(bool after_trial) const;

    std::string viewer_;           // see GetOwner
    std::uint64_t watched_at_ = 0; // of utility::time::GetTickCountInMS
    bool has_moved_ = false;       // since it was saved
    int saves_over_theirs_ = 0;    // while who has signed in has a place further on
};
