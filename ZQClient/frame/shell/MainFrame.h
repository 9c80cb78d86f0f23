#pragma once

#include "ZQClient/frame/shell/MainFrameTopBar.h"

// The main window. Made once, before its native window; deletes itself after it.
class CMainFrame : public CMainFrameTopBar {};
