#pragma once

#include "platform/nbase/WorkerThreads.h"

enum class Method { Get, Post };

// How an answer is treated before it is handed back.
enum class Treatment {
    Checked,        // a code that concerns the whole client makes it "invalidate"
    ForLoginWindow, // the same, and it is dropped unless the login window is shown
    Raw,            // as it came
    Encrypted,      // its data is decrypted if need be
    DomainList,     // checked, then decrypted as a whole
};

// One question that the service answers.
struct Endpoint {
    Method method;
    const char* path;
    uthread::ThreadId thread = uthread::NET;
    Treatment treatment = Treatment::Checked;
};
