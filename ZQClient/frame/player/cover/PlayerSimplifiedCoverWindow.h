#pragma once

#include "ZQClient/frame/player/cover/PlayerSimplCvrSmallWnd.h"

// The see-through window over the picture, with title, controls and tips. It learns the state of playing from the event
// bus and from the calls of its layers, and acts through CPlayerInterface alone.
class CPlayerSimplifiedCoverWindow : public CPlayerSimplCvrSmallWnd {};
