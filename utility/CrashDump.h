#pragma once

namespace utility::system {

// Notes what a dump's name consists of (client id, version, folder), because a crashed program can't look it up any
// more. Called when one of them has changed.
void PrepareDumpName();

} // namespace utility::system
