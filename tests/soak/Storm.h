#pragma once

#include "tests/soak/Run.h"

namespace soak {

// One bad moment: a hand, a desktop, a phone, a service, a second device, at random.
void TakeStep(Run& run, Dice& dice);

} // namespace soak
