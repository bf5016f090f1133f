#pragma once

#include "engine/base/Failure.h"
#include "engine/base/Pending.h"

#include <exception>
#include <functional>
#include <stop_token>
#include <type_traits>

namespace lumora {

/// Whether the caller is the thread that started the program and runs its frames.
bool OnMainThread();

/// Runs on the main thread, in the order of posting, once in the next frame. Any thread.
void PostToMain(std::function<void()> action);

/// Runs everything posted so far. Actions that are posted meanwhile wait for the next call. The world calls this once a
/// frame.
void RunPosted();

/// Waits until something is posted, but no longer than this many real seconds; false when nothing was posted.
bool WaitForPosted(double seconds);

/// Sets a function that is called at each post, on the thread that posts. It wakes a main thread that also waits for
/// other things. Null: none.
void OnPosting(std::function<void()> wake);

/// The result of a job: its value, or the reason why there is none.
template <class T> struct JobResult {
    std::optional<T> value;
    Failure error;
    explicit operator bool() const { return value.has_value(); }
    T& operator*() { return *value; }
    const T& operator*() const { return *value; }
    T* operator->() { return &*value; }
    const T* operator->() const { return &*value; }
};

/// Jobs beside the main thread.
class Workers {
public:
    using Job = std::function<void(std::stop_token)>;

    /// A lane runs its jobs one after another, in order; different lanes run side by side.
    class Lane;

    /// Runs `work(std::stop_token)` on a worker; the answer arrives on the main thread. Dropping the Pending
    /// takes a waiting job out of the queue and asks a running one to stop.
    template <class F, class T = std::invoke_result_t<F, std::stop_token>>
    static Pending<JobResult<T>> Run(F work, std::shared_ptr<Lane> lane = nullptr) {
        std::stop_source stop;
        auto [pending, giver] = Pending<JobResult<T>>::Create([stop]() mutable { stop.request_stop(); });
        Enqueue(
            [work = std::make_shared<F>(std::move(work)), giver = giver](std::stop_token token) {
                auto result = std::make_shared<JobResult<T>>();
                try {
                    result->value.emplace((*work)(token));
                } catch (const std::exception& error) {
                    result->error = FailureOf(error);
                } catch (...) {
                    result->error = {Failure::Kind::Unknown};
                }
                PostToMain([giver, result] { giver.Give(std::move(*result)); });
            },
            stop.get_token(), std::move(lane));
        return pending;
    }
    static std::shared_ptr<Lane> NewLane();

    /// For a job that only waits for something else: while a Pause lives in it, another job may run in its place.
    class Pause {
    public:
        Pause();
        ~Pause();
        Pause(const Pause&) = delete;
    };

    /// Waits until all jobs are over and the threads have ended; the next job starts them again.
    static void Shutdown();
    /// Waits until no job runs or waits. For tests and for the end of the program.
    static void Drain();

private:
    static void Enqueue(Job job, std::stop_token stop, std::shared_ptr<Lane> lane);
};

} // namespace lumora
