#pragma once

#include "platform/nbase/Thread.h"

// The client's main loop: worker threads, toolkit and main window come and go with it.
class MainThread : public nbase::FrameworkThread {
public:
    MainThread();

protected:
    void Init() override;
    // Ends the process: what the workers are doing then is not waited for.
    void Cleanup() override;
};
