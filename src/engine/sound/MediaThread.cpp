#include "engine/sound/MediaThread.h"

#include "engine/base/Log.h"

#include <condition_variable>
#include <mutex>
#include <thread>

namespace lumora {

namespace {

struct MediaThreadCount {
    std::mutex mutex;
    std::condition_variable changed;
    int running = 0;
};

MediaThreadCount& MediaThreads() {
    // Never destroyed: a thread that hangs in a name look-up may outlive the program's statics.
    static auto* count = [] {
        std::atexit([] { MediaThread::WaitForAll(1); });
        return new MediaThreadCount;
    }();
    return *count;
}

void CountMediaThread(int change) {
    MediaThreadCount& count = MediaThreads();
    std::lock_guard lock(count.mutex);
    count.running += change;
    count.changed.notify_all();
}

} // namespace

MediaThread::MediaThread(std::function<void(std::stop_token)> work) {
    CountMediaThread(1);
    std::thread([work = std::move(work), token = stop.get_token()]() mutable {
        Guarded("[MediaThread]", [&] { work(token); });
        work = nullptr;
        CountMediaThread(-1);
    }).detach();
}

bool MediaThread::WaitForAll(double seconds) {
    MediaThreadCount& count = MediaThreads();
    std::unique_lock lock(count.mutex);
    return count.changed.wait_for(lock, std::chrono::duration<double>(seconds), [&] { return count.running == 0; });
}

} // namespace lumora
