#pragma once

#include "engine/base/Workers.h"
#include "foundation/storage/VelaLogging.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

namespace lumora {

/// Runs a codec on a thread of its own, one call at a time, with the results in their order. The thread starts with the
/// first input. The destructor ends it after the running call.
template <class In, class Out> class CodecWorker {
public:
    /// An encoder takes the newest picture alone; a decoder needs all that it is sent, since each builds on the others.
    enum class Takes { Newest, All };

    /// `work` runs on the thread; when it throws, that input is dropped. `give` runs on the main thread.
    CodecWorker(Takes takes, std::function<std::optional<Out>(In)> work, std::function<void(Out)> give)
        : takes(takes), work(std::move(work)), results(std::make_shared<Results>(std::move(give))) {}
    CodecWorker(const CodecWorker&) = delete;
    ~CodecWorker() {
        Close();
        if (thread.joinable()) thread.join();
        results->Clear();
    }

    void Put(In input) {
        std::lock_guard lock(mutex);
        if (closed) return;
        // A decoder that is this far behind never catches up: it drops these inputs and goes on with new ones.
        constexpr size_t mostWaiting = 60;
        if (takes == Takes::Newest || waiting.size() >= mostWaiting) waiting.clear();
        waiting.push_back(std::move(input));
        if (!thread.joinable()) thread = std::thread([this] { Run(); });
        changed.notify_one();
    }
    /// Gives results that are ready. Without this call they come with the next frame. Call it last in a function: the
    /// receiver of a result may destroy this worker.
    void GiveNow() { std::shared_ptr(results)->Give(); }
    /// Whether the codec is inside a call.
    bool Busy() const { return busy; }
    /// Begins no further call.
    void Close() {
        std::lock_guard lock(mutex);
        closed = true;
        waiting.clear();
        changed.notify_one();
    }

private:
    /// Results that wait for the main thread.
    class Results {
    public:
        explicit Results(std::function<void(Out)> give) : give(std::move(give)) {}
        void Add(Out result) {
            std::lock_guard lock(mutex);
            waiting.push_back(std::move(result));
        }
        void Give() {
            while (std::optional<Out> result = Take()) give(std::move(*result));
        }
        void Clear() {
            std::lock_guard lock(mutex);
            waiting.clear();
        }

    private:
        std::optional<Out> Take() {
            std::lock_guard lock(mutex);
            if (waiting.empty()) return {};
            std::optional<Out> first(std::move(waiting.front()));
            waiting.pop_front();
            return first;
        }
        const std::function<void(Out)> give;
        std::mutex mutex;
        std::deque<Out> waiting;
    };

    void Run() {
        std::unique_lock lock(mutex);
        while (true) {
            changed.wait(lock, [this] { return closed || !waiting.empty(); });
            if (closed) return;
            std::optional<In> input(std::move(waiting.front()));
            waiting.pop_front();
            busy = true;
            lock.unlock();
            Work(std::move(*input));
            input.reset();
            lock.lock();
            busy = false;
        }
    }
    void Work(In input) {
        try {
            std::optional<Out> result = work(std::move(input));
            if (!result) return;
            results->Add(std::move(*result));
            PostToMain([weak = std::weak_ptr(results)] {
                if (auto there = weak.lock()) there->Give();
            });
        } catch (const std::exception& error) {
            // The same error would come back with each picture, so it is logged once.
            if (lastError != error.what()) VelaLogging::Log(lastError = error.what(), "CodecWorker");
        }
    }

    const Takes takes;
    const std::function<std::optional<Out>(In)> work;
    const std::shared_ptr<Results> results;
    std::string lastError;
    std::atomic<bool> busy = false;

    /// Guards all fields below.
    std::mutex mutex;
    std::condition_variable changed;
    std::deque<In> waiting;
    bool closed = false;
    std::thread thread;
};

} // namespace lumora
