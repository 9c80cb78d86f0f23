/*
 * Loads FreeImage at run time and starts and releases it through functions looked up by name. One
 * mutex guards the library handle, so a release waits for a running start.
 */
#include "uikit/render/FreeImageLibrary.h"

#include <FreeImage.h>
#include <dlfcn.h>
#include <glog/logging.h>

#include <mutex>

namespace ui {

namespace {

std::mutex mutex;
void* library = nullptr; // loaded when it is wanted: linked, its dozen libraries would hold up the start

// Null when the library is not loaded or lacks the name, so callers test the result; a release
// without a start does nothing.
template <class Function>
Function* Find(const char* name)
{
    return library ? reinterpret_cast<Function*>(dlsym(library, name)) : nullptr;
}

} // namespace

void StartFreeImage()
{
    const std::lock_guard lock(mutex);
    library = dlopen("libfreeimage.so.3", RTLD_LAZY);
    if (const auto initialise = Find<decltype(FreeImage_Initialise)>("FreeImage_Initialise"))
        initialise(false);
    else
        LOG(ERROR) << "ui::StartFreeImage the library is missing.";
}

void ReleaseFreeImage()
{
    const std::lock_guard lock(mutex);
    if (const auto release = Find<decltype(FreeImage_DeInitialise)>("FreeImage_DeInitialise"))
        release();
    library = nullptr;
}

} // namespace ui
