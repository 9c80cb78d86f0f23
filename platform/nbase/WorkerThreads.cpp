/*
 * Starts a fixed set of named worker threads, each registered under its ThreadId so that tasks can
 * be posted to it by that number. One table of rows, looked up by id, decides a thread's name, its
 * kind of loop and whether stopping it drops the queued tasks. Starting goes one by one, from the
 * thread that becomes UI.
 */
#include "platform/nbase/WorkerThreads.h"

#include <stdexcept>

namespace uthread {

namespace {

using LoopKind = nbase::FrameworkThread::LoopKind;

struct Row {
    const char* name;
    LoopKind loop = LoopKind::Default;
    bool quits_at_once = false; // a download does not wait for those behind it when the thread is stopped
};

// A row's position is its ThreadId, so the rows must keep the order of the enum: kThreads[7] is
// LARGE_FILE.
constexpr std::array<Row, kThreadCount> kThreads{{
    {"ZQClient_UI", LoopKind::Ui},
    {"ZQClient_DB"},
    {"ZQClient_FILE", LoopKind::Io},
    {"ZQClient_PLAYER"},
    {"ZQClient_PLAYER_BACK"},
    {"ZQClient_PLAYER_PREVIEW"},
    {"ZQClient_PIPE_SERVER"},
    {"ZQClient_LARGE_FILE", LoopKind::Default, true},
    {"ZQClient_VIDEO_DOWNLOAD", LoopKind::Default, true},
    {"ZQClient_BANNER_IMAGE"},
    {"ZQClient_POSTER_IMAGE_1"},
    {"ZQClient_POSTER_IMAGE_2"},
    {"ZQClient_POSTER_IMAGE_3"},
    {"ZQClient_NET", LoopKind::Io},
    {"ZQClient_NET_CHANNEL"},
    {"ZQClient_NET_PLAYER"},
    {"ZQClient_SUBTITLE_1"},
    {"ZQClient_SUBTITLE_2"},
    {"ZQClient_SUBTITLE_END"},
    {"ZQClient_LOG", LoopKind::Io},
    {"ZQClient_PINGBACK"},
    {"ZQClient_DEFAULT"},
    {"ZQClient_DOWNLOAD_DISK"},
    {"ZQClient_NET_ORDERS"},
    {"ZQClient_POSTER_IMAGE_ASIDE"},
}};

} // namespace

const char* GetThreadName(ThreadId id)
{
    return kThreads[id].name;
}

CCustomThread::CCustomThread(ThreadId id) : FrameworkThread(kThreads[id].name, kThreads[id].loop), id_(id) {}

CCustomThread::~CCustomThread()
{
    // Called here because in the base's destructor the overrides of StopSoon and Cleanup no longer
    // apply.
    Stop();
}

void CCustomThread::Init()
{
    nbase::ThreadManager::RegisterThread(id_);
}

void CCustomThread::Cleanup()
{
    nbase::ThreadManager::UnregisterThread();
}

void CCustomThread::StopSoon()
{
    if (kThreads[id_].quits_at_once)
        QuitNow();
    else
        FrameworkThread::StopSoon();
}

WorkerThreadTable& GetWorkerThreadTable()
{
    static WorkerThreadTable table{};
    return table;
}

void StartWorkerThreads()
{
    nbase::ThreadManager::RegisterThread(UI);
    for (int id = UI + 1; id < kThreadCount; ++id) {
        auto* thread = new CCustomThread(static_cast<ThreadId>(id));
        // UI has no place in the table, so id 1 goes to slot 0 and id 24 to slot 23.
        GetWorkerThreadTable()[id - 1] = thread;
        // Start returns after Init, so this id already takes tasks when the next thread starts.
        if (!thread->Start())
            throw std::runtime_error("create worker threads failed");
    }
}

} // namespace uthread
