#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

#include "ZQClient/data/channel/HistoryStruct.h"

// The watch history of CLocalData, kept in step with the service's. An answer that finds another viewer signed in
// changes nothing. UI thread; bind the callbacks weakly.
namespace history {

using Records = std::vector<channel::HistoryAlbumStruct>;
using Done = std::function<void(const wchar_t* failure)>; // a language id, null when it worked

// What can be shown and played, newest first.
Records Newest(std::size_t most = 200);

// Takes in the service's records, then uploads ours. The bus tells when one has learned from the other. Then the
// callback gets the answer, empty when none came.
void Sync(std::function<void(const std::string& answer)> done);
// Whether the viewer may have watched on elsewhere since the last answer.
bool IsSyncDue();
// Only the second half: what the service does not have yet. False when that is nothing.
bool Upload();

// There first, and here only when the service has agreed; at once for a viewer who is not signed in. The bus tells
// of what is gone.
void Delete(const channel::HistoryAlbumStruct& record, Done done);
void Clear(Done done);

} // namespace history
