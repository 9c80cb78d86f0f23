/*
 * Carries messages to window procedures. PostMessage queues them under the mutex and wakes GLib's
 * context; GetMessage takes them out again, along with paint and input, and DispatchMessage
 * delivers them. SendMessage calls the procedure directly on the UI thread, while another thread
 * hands its call to an idle source and waits until it is finished. Both ways depend on
 * `reachable`: taking a window out of it drops its queued messages and releases its waiting
 * senders. The timers are not under the lock, so they belong to the UI thread.
 */
#include <glib.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <unordered_set>

#include "platform/window/x11/Subjects.h"

// Posting, sending, timers and the loop. Everything that waits is a source of GLib's default context or wakes it, so
// tasks, D-Bus and timers are served by every loop that is built on GetMessage.
namespace platform {

using namespace x11;

namespace {

struct PostedMessage {
    MSG message;
    // Called with wParam and lParam if the window goes before the message is handled, which is the
    // chance to free what they point to.
    DroppedMessage dropped = nullptr;
};

// A message that another thread sent and waits for.
struct SentMessage {
    MSG message;
    LRESULT result = 0;
    // A cancelled call is finished but not answered, and its result stays 0. Senders wait for
    // `finished`; SendMessageTimeout reports `answered`.
    bool answered = false;
    bool finished = false;
};

// Guards the variables from here to `ui_thread` and the outcome of sent calls. It is not
// recursive, so window procedures and dropped callbacks must run without it: they may post or
// send.
std::mutex mutex;
std::condition_variable finished;
std::unordered_set<HWND> reachable;
std::deque<PostedMessage> posted;
std::vector<std::shared_ptr<SentMessage>> sent;
bool quitting = false;
int quit_result = 0;
bool loop_ended = false;
int loops = 0;
std::thread::id ui_thread;

// A count and not a flag, so that several nested loops can each notice the same wake.
std::atomic<unsigned> wakes = 0;
unsigned seen_wakes = 0;

void FinishSent(const std::shared_ptr<SentMessage>& call) // under the lock
{
    call->finished = true;
    std::erase(sent, call);
    finished.notify_all();
}

template <typename Condition>
void CancelSent(Condition condition) // under the lock
{
    // Goes over a copy, because FinishSent erases from `sent`.
    for (const auto& call : std::vector(sent)) {
        if (condition(*call))
            FinishSent(call);
    }
}

// Runs on the UI thread, inside whatever loop it is in.
gboolean AnswerSent(gpointer data)
{
    const auto call = *static_cast<std::shared_ptr<SentMessage>*>(data);
    {
        std::lock_guard lock(mutex);
        // Cancelled before its turn came, so the sender no longer waits and the window may be
        // gone.
        if (call->finished)
            return G_SOURCE_REMOVE;
    }
    const MSG& m = call->message;
    const LRESULT result = SendMessage(m.hwnd, m.message, m.wParam, m.lParam);
    std::lock_guard lock(mutex);
    call->answered = true;
    call->result = result;
    FinishSent(call);
    return G_SOURCE_REMOVE;
}

std::shared_ptr<SentMessage> SendToUiThread(const MSG& message)
{
    auto call = std::make_shared<SentMessage>();
    call->message = message;
    {
        std::lock_guard lock(mutex);
        // Tested under the same lock as the push, so a window cannot go in between and leave a
        // call that nobody cancels. Once the outermost loop has ended, nobody would answer.
        if (loop_ended || !reachable.contains(message.hwnd))
            return nullptr;
        sent.push_back(call);
    }
    // The source owns a shared pointer of its own, so the call outlives a sender that has given up
    // waiting.
    g_idle_add_full(G_PRIORITY_HIGH, AnswerSent, new std::shared_ptr(call),
                    [](gpointer data) { delete static_cast<std::shared_ptr<SentMessage>*>(data); });
    return call;
}

bool TakePosted(MSG& message)
{
    std::lock_guard lock(mutex);
    if (posted.empty())
        return false;
    message = posted.front().message;
    posted.pop_front();
    return true;
}

bool TakeQuit()
{
    std::lock_guard lock(mutex);
    // Taking the request clears it, so one quit ends one loop and not those around it.
    return std::exchange(quitting, false);
}

// ---- Timers

struct WindowTimer {
    // Must stay the first member: GLib allocates the whole struct but deals in GSource pointers,
    // which are cast back.
    GSource source;
    HWND window;
    std::uintptr_t id;
    int milliseconds;
};

std::map<std::pair<HWND, std::uintptr_t>, GSource*> timers;

void Restart(GSource* source)
{
    // Ready times are in microseconds: 50 milliseconds become 50000.
    g_source_set_ready_time(source,
                            g_get_monotonic_time() + reinterpret_cast<WindowTimer*>(source)->milliseconds * 1000LL);
}

gboolean Tick(GSource* source, GSourceFunc, gpointer)
{
    Restart(source); // first, because the handler may run a loop of its own
    const auto* timer = reinterpret_cast<WindowTimer*>(source);
    SendMessage(timer->window, WM_TIMER, timer->id, 0);
    return G_SOURCE_CONTINUE;
}

// With neither prepare nor check, the ready time alone decides when a timer is due.
GSourceFuncs timer_functions = {nullptr, nullptr, Tick, nullptr, nullptr, nullptr};

void RemoveSource(GSource* source)
{
    // Destroying detaches the source from the context; the unref gives up the reference that
    // `timers` held.
    g_source_destroy(source);
    g_source_unref(source);
}

} // namespace

namespace x11 {

void BecomeUiThread()
{
    std::lock_guard lock(mutex);
    if (ui_thread == std::thread::id())
        ui_thread = std::this_thread::get_id();
}

bool IsUiThread()
{
    std::lock_guard lock(mutex);
    return ui_thread == std::this_thread::get_id();
}

bool IsReachable(HWND window)
{
    std::lock_guard lock(mutex);
    return reachable.contains(window);
}

void SetReachable(HWND window, bool on)
{
    std::vector<PostedMessage> lost;
    {
        std::lock_guard lock(mutex);
        if (on) {
            reachable.insert(window);
            return;
        }
        reachable.erase(window);
        std::erase_if(posted, [&](const PostedMessage& waiting) {
            if (waiting.message.hwnd != window)
                return false;
            lost.push_back(waiting);
            return true;
        });
        CancelSent([&](const SentMessage& call) { return call.message.hwnd == window; });
    }
    // Called after the lock is released, since a callback may itself post a message.
    for (const PostedMessage& message : lost) {
        if (message.dropped)
            message.dropped(message.message.wParam, message.message.lParam);
    }
    WakeMessageLoop(); // a loop may wait for this window's end
}

void KillTimers(HWND window)
{
    // The map is sorted by window and then by id, so one window's timers stand together, starting
    // at id 0 or later.
    for (auto timer = timers.lower_bound({window, 0}); timer != timers.end() && timer->first.first == window;) {
        RemoveSource(timer->second);
        timer = timers.erase(timer);
    }
}

// The function is deleted with its source, whether it has run or was stopped. Its id is spent once
// it has run, so whoever keeps the id must zero it before StopLater sees it.
unsigned RunLater(int milliseconds, std::function<void()> function)
{
    return g_timeout_add_full(
        G_PRIORITY_DEFAULT, static_cast<guint>(milliseconds),
        [](gpointer data) -> gboolean {
            (*static_cast<std::function<void()>*>(data))();
            return G_SOURCE_REMOVE;
        },
        new std::function(std::move(function)),
        [](gpointer data) { delete static_cast<std::function<void()>*>(data); });
}

void StopLater(unsigned& source)
{
    if (source)
        g_source_remove(source);
    source = 0;
}

std::int64_t NowMilliseconds()
{
    return g_get_monotonic_time() / 1000;
}

} // namespace x11

LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (!IsUiThread()) {
        const auto call = SendToUiThread({window, message, wParam, lParam});
        if (!call)
            return 0;
        std::unique_lock lock(mutex);
        // Waits without limit, until the UI thread has answered or the call is cancelled because
        // the window or the last loop has ended.
        finished.wait(lock, [&] { return call->finished; });
        return call->result;
    }
    const Record record = Find(window);
    if (!record)
        return 0;
    const WindowProcedure procedure = record->window_class.procedure;
    return procedure ? procedure(window, message, wParam, lParam)
                     : DefaultWindowProcedure(window, message, wParam, lParam);
}

bool PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, DroppedMessage dropped)
{
    {
        std::unique_lock lock(mutex);
        if (reachable.contains(window)) {
            posted.push_back({{window, message, wParam, lParam}, dropped});
            lock.unlock();
            g_main_context_wakeup(nullptr);
            return true;
        }
    }
    // A message with a dropped callback is not offered to PostForeign; the callback runs at once,
    // on the calling thread.
    if (!dropped && PostForeign(window, message, wParam, lParam))
        return true;
    if (dropped)
        dropped(wParam, lParam);
    return false;
}

bool SendMessageTimeout(HWND window, UINT message, WPARAM wParam, LPARAM lParam, int milliseconds, LRESULT* result)
{
    if (result)
        *result = 0;
    if (!IsReachable(window))
        return SendForeign(window, message, wParam, lParam, {}, milliseconds, result);
    // On the UI thread the call is direct, and the time limit does not apply.
    if (IsUiThread()) {
        const LRESULT answer = SendMessage(window, message, wParam, lParam);
        if (result)
            *result = answer;
        return true;
    }
    const auto call = SendToUiThread({window, message, wParam, lParam});
    if (!call)
        return false;
    std::unique_lock lock(mutex);
    // Running out of time does not withdraw the call: the window may still handle it later, though
    // this returns false.
    finished.wait_for(lock, std::chrono::milliseconds(milliseconds), [&] { return call->finished; });
    if (result)
        *result = call->result;
    return call->answered;
}

void SetTimer(HWND window, std::uintptr_t id, int milliseconds)
{
    if (!Find(window))
        return;
    // Setting an id again reuses its source, with the new interval counted from now.
    GSource*& source = timers[{window, id}];
    if (!source) {
        source = g_source_new(&timer_functions, sizeof(WindowTimer));
        // Lets the timer tick on inside a loop that its own handler runs.
        g_source_set_can_recurse(source, TRUE);
        g_source_attach(source, nullptr);
    }
    auto* timer = reinterpret_cast<WindowTimer*>(source);
    timer->window = window;
    timer->id = id;
    timer->milliseconds = std::max(milliseconds, 10);
    Restart(source);
}

void KillTimer(HWND window, std::uintptr_t id)
{
    const auto timer = timers.find({window, id});
    if (timer == timers.end())
        return;
    RemoveSource(timer->second);
    timers.erase(timer);
}

bool GetMessage(MSG& message)
{
    BecomeUiThread();
    const unsigned begin = seen_wakes; // this loop's own: an inner one may have seen a wake that both wait for
    message = {};
    for (;;) {
        const bool busy = g_main_context_iteration(nullptr, FALSE);
        if (TakePosted(message) || TakePaint(message, false) || TakeInput(message))
            return true;
        // Gives back an empty message so that the caller can test what it waits for. If an inner
        // loop has moved `seen_wakes` from 4 to 5, this one still compares with its own 4 and
        // returns too.
        if (wakes != begin) {
            seen_wakes = wakes;
            return true;
        }
        // Comes after the queue and the input, so what was posted before the quit is still
        // handled.
        if (TakeQuit()) {
            message.message = WM_QUIT;
            return false;
        }
        if (busy)
            continue;
        if (TakePaint(message, true))
            return true;
        // Blocks until something happens. GLib remembers a wakeup that came after the checks
        // above, so it is not slept through.
        g_main_context_iteration(nullptr, TRUE);
    }
}

LRESULT DispatchMessage(const MSG& message)
{
    if (message.message == WM_NULL)
        return 0;
    if (message.message != WM_PAINT)
        return SendMessage(message.hwnd, message.message, message.wParam, message.lParam);

    const Record record = Find(message.hwnd);
    if (!record)
        return 0;
    const unsigned invalidations = InvalidationCount();
    const LRESULT result = SendMessage(message.hwnd, WM_PAINT, message.wParam, message.lParam);
    FinishPaint(record, invalidations);
    return result;
}

int RunMessageLoop()
{
    BecomeUiThread();
    {
        std::lock_guard lock(mutex);
        ++loops;
        loop_ended = false;
    }
    MSG message;
    while (GetMessage(message))
        DispatchMessage(message);
    std::lock_guard lock(mutex);
    // Loops may nest; only the end of the outermost releases the waiting threads and refuses new
    // calls.
    if (--loops == 0) {
        loop_ended = true;
        CancelSent([](const SentMessage&) { return true; });
    }
    return quit_result;
}

void PostQuitMessage(int result)
{
    {
        std::lock_guard lock(mutex);
        quitting = true;
        quit_result = result;
    }
    g_main_context_wakeup(nullptr);
}

void WakeMessageLoop()
{
    // Counted before the wakeup, so the loop finds the change when it looks.
    ++wakes;
    g_main_context_wakeup(nullptr);
}

std::uint32_t GetTickCount()
{
    // Wraps to 0 after 2^32 milliseconds, about 49.7 days, so compare times by unsigned
    // subtraction.
    return static_cast<std::uint32_t>(NowMilliseconds());
}

} // namespace platform
