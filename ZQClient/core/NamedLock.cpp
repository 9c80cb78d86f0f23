#include "ZQClient/core/NamedLock.h"

#include <fcntl.h>
#include <glog/logging.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "ZQClient/data/ipc/RuntimeFolder.h"

bool CNamedLock::Take(const std::string& name)
{
    Release();
    const std::string folder = ipc::GetRuntimeFolder();
    if (folder.empty()) {
        LOG(ERROR) << "CNamedLock::Take no folder is safe for " << name;
        return true;
    }
    // The file stays when the lock goes: removing it would let two processes lock two files of one name.
    const std::string path = folder + name + ".lock";
    file_ = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file_ >= 0 && flock(file_, LOCK_EX | LOCK_NB) == 0)
        return true;
    const int error = errno;
    Release();
    if (error == EWOULDBLOCK)
        return false;
    LOG(ERROR) << "CNamedLock::Take " << path << ": " << std::strerror(error);
    return true;
}

void CNamedLock::Release()
{
    if (file_ >= 0)
        close(file_);
    file_ = -1;
}
