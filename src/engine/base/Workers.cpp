/*
 * Runs jobs on a pool of threads and carries actions back to the main thread. A job enters through
 * Enqueue and waits either in the pool's ready queue or, if its lane is busy, in that lane; when a
 * lane's job ends, the worker moves the lane's next job to the ready queue. Actions go the other
 * way: PostToMain collects them under a separate mutex, and RunPosted takes them out in one batch.
 */
#include "engine/base/Workers.h"

#include "engine/base/Log.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <sys/resource.h>
#include <thread>

namespace lumora {

namespace {

// Set while the program's globals are initialized, so it holds the id of the thread that does
// this.
const std::thread::id mainThread = std::this_thread::get_id();

struct Posted {
    std::mutex mutex;
    std::condition_variable added;
    std::vector<std::function<void()>> actions;
    std::function<void()> wake;
};
Posted& PostedActions() {
    static auto* posted = new Posted; // never destroyed: the last workers may still post while the program ends
    return *posted;
}

struct Task {
    Workers::Job job;
    std::stop_token stop;
    std::shared_ptr<Workers::Lane> lane;
};

} // namespace

class Workers::Lane {
public:
    /// Jobs that wait for the lane's current job to end.
    std::deque<Task> waiting;
    // True from the first job until GoOn finds nothing waiting. Like `waiting`, it is guarded by
    // the pool's mutex.
    bool busy = false;
};

namespace {

class Pool {
public:
    static Pool& Get() {
        static Pool pool;
        return pool;
    }
    ~Pool() { Shutdown(); }

    void Add(Task task) {
        std::lock_guard lock(mutex);
        // Counts jobs that wait in a lane too, so Drain doesn't return between two jobs of one
        // lane.
        unfinished++;
        // exchange marks the lane busy and tells whether it already was, in which case the worker
        // that ends its current job will pass this one on.
        if (task.lane && std::exchange(task.lane->busy, true)) {
            task.lane->waiting.push_back(std::move(task));
            return;
        }
        ready.push_back(std::move(task));
        StartThreads();
        wake.notify_one();
    }

    void Drain() {
        std::unique_lock lock(mutex);
        // A job must not call this: it counts as unfinished itself, so the wait would never end.
        allDone.wait(lock, [this] { return unfinished == 0; });
    }

    void CountPaused(int change) {
        std::lock_guard lock(mutex);
        paused += change;
        // The end of a pause only lowers the limit. Running jobs go on, and workers take no new
        // one until fewer run than the limit allows.
        if (change < 0) return;
        StartThreads();
        wake.notify_one();
    }

    void Shutdown() {
        Drain();
        std::vector<std::thread> ended;
        {
            std::lock_guard lock(mutex);
            ending = true;
            ended.swap(threads);
        }
        wake.notify_all();
        // Joined without the mutex, because the workers need it to leave their wait.
        for (auto& thread : ended) thread.join();
        std::lock_guard lock(mutex);
        ending = false;
    }

private:
    // Between 2 and 8, plus one for each paused job: 4 cores give 3, 16 give 8, and an unknown
    // count, reported as 0, gives 2.
    int MostAtOnce() const {
        // One core is left to the main thread.
        static const int wanted = std::clamp(int(std::thread::hardware_concurrency()), 3, 9) - 1;
        return wanted + paused;
    }

    void StartThreads() {
        while (std::ssize(threads) < MostAtOnce()) threads.emplace_back([this] { Work(); });
    }

    void Work() {
        // Workers get a lower priority than the main thread, so that frames come first. On Linux the call changes the
        // calling thread alone.
        setpriority(PRIO_PROCESS, 0, getpriority(PRIO_PROCESS, 0) + 5);
        std::unique_lock lock(mutex);
        while (true) {
            wake.wait(lock, [this] { return ending || (!ready.empty() && running < MostAtOnce()); });
            // Reached with an empty queue only when the pool is ending; jobs that are still ready
            // are run first.
            if (ready.empty()) return;
            Task task = std::move(ready.front());
            ready.pop_front();
            running++;
            // The job runs without the mutex, so it can enqueue further jobs or create a Pause,
            // which both lock it.
            lock.unlock();
            // Taken out of the task before that is cleared, as GoOn needs the lane after the job.
            auto lane = std::move(task.lane);
            // A job stopped while it waited is skipped, but still passes through the steps below,
            // so its lane goes on and the count stays right.
            if (!task.stop.stop_requested()) Guarded("Workers.Run", [&] { task.job(task.stop); });
            task = {}; // destroys what the job captured before the job counts as over
            // A thread that draws may be waiting for this core.
            std::this_thread::yield();
            lock.lock();
            running--;
            if (lane) GoOn(*lane);
            if (--unfinished == 0) allDone.notify_all();
        }
    }

    // Needs the pool's mutex held. The job moved here was already counted by Add, so `unfinished`
    // stays as it is.
    void GoOn(Workers::Lane& lane) {
        if (lane.waiting.empty()) {
            lane.busy = false;
            return;
        }
        ready.push_back(std::move(lane.waiting.front()));
        lane.waiting.pop_front();
        wake.notify_one();
    }

    std::mutex mutex;
    std::condition_variable wake, allDone;
    std::deque<Task> ready;
    std::vector<std::thread> threads;
    int unfinished = 0, running = 0, paused = 0;
    bool ending = false;
};

} // namespace

bool OnMainThread() { return std::this_thread::get_id() == mainThread; }

void PostToMain(std::function<void()> action) {
    std::lock_guard lock(PostedActions().mutex);
    PostedActions().actions.push_back(std::move(action));
    PostedActions().added.notify_one();
    // Called with the mutex held, so the function must not post or call OnPosting itself: it would
    // lock the same mutex twice.
    if (PostedActions().wake) PostedActions().wake();
}

void OnPosting(std::function<void()> wake) {
    std::lock_guard lock(PostedActions().mutex);
    PostedActions().wake = std::move(wake);
}

void RunPosted() {
    std::vector<std::function<void()>> actions;
    {
        std::lock_guard lock(PostedActions().mutex);
        // Swapping lets the actions run without the mutex, so they can post again; what they add
        // lands in the emptied list.
        actions.swap(PostedActions().actions);
    }
    for (auto& action : actions) Guarded("PostToMain", action);
}

bool WaitForPosted(double seconds) {
    Posted& posted = PostedActions();
    std::unique_lock lock(posted.mutex);
    // True at once when something is already waiting. The actions stay in the list until RunPosted
    // takes them.
    return posted.added.wait_for(lock, std::chrono::duration<double>(seconds), [&] { return !posted.actions.empty(); });
}

std::shared_ptr<Workers::Lane> Workers::NewLane() { return std::make_shared<Lane>(); }
Workers::Pause::Pause() { Pool::Get().CountPaused(1); }
Workers::Pause::~Pause() { Pool::Get().CountPaused(-1); }
void Workers::Enqueue(Job job, std::stop_token stop, std::shared_ptr<Lane> lane) {
    Pool::Get().Add({std::move(job), std::move(stop), std::move(lane)});
}
void Workers::Drain() { Pool::Get().Drain(); }
void Workers::Shutdown() { Pool::Get().Shutdown(); }

} // namespace lumora
