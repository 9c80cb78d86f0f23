#pragma once

#include "tests/soak/Run.h"

namespace soak {

// All is well again: throws what is wrong with the client then.
void CheckAll(Run& run);

} // namespace soak
