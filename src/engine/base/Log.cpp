/*
 * Carries a log line to stderr and then to the listeners, on the thread that wrote it. Log::Write
 * takes a snapshot of the listener list under the mutex in State() and calls Tell once that mutex
 * is free. Begin and End do not alter a list in place but put a changed copy there. The lock in
 * each listener and the thread-local chain of running calls let a listener log, or end its own
 * subscription, while it is being called.
 */
#include "engine/base/Log.h"

#include "engine/base/Workers.h"

#include <cxxabi.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <shared_mutex>

namespace lumora {

namespace {

struct LogListener {
    std::function<void(const LogLine&)> call;
    bool mainThreadOnly = false;
    /// Each call of a listener holds this lock shared, and ending a subscription holds it alone: so no listener is
    /// called after its subscription has ended.
    std::shared_mutex inUse;
    // Atomic, since a listener that ends itself sets this while it holds `inUse` only shared, so
    // other threads may be reading it.
    std::atomic<bool> ended = false;
};
using LogListeners = std::vector<std::shared_ptr<LogListener>>;

struct LogState {
    std::mutex mutex;
    /// The list is replaced as a whole when it changes, so that a line goes to those who listened when it was written.
    std::shared_ptr<const LogListeners> listeners = std::make_shared<LogListeners>();
    std::atomic<bool> terminal = true, debugLines = true;
};
LogState& State() {
    static auto* state = new LogState; // never destroyed: other statics may still log while they are destroyed
    return *state;
}

/// The listeners that are being called on this thread, the innermost one first.
struct Calling {
    const LogListener* listener;
    const Calling* outer;
};
thread_local const Calling* calling = nullptr;

// Looks through the whole chain, not just the innermost call: if A logs and B hears it and logs
// too, A must be passed over as well.
bool IsCalling(const LogListener& listener) {
    for (const Calling* call = calling; call; call = call->outer)
        if (call->listener == &listener) return true;
    return false;
}

void Tell(LogListener& listener, const LogLine& line) {
    // This comes before the lock, because a thread must not lock a shared_mutex that it holds
    // already.
    if (IsCalling(listener)) return;
    std::shared_lock lock(listener.inUse);
    // A snapshot may still hold a listener whose subscription has ended since.
    if (listener.ended) return;
    Calling call{&listener, calling};
    calling = &call;
    try {
        listener.call(line);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "[Log] a listener failed: %s\n", error.what());
    }
    calling = call.outer;
}

void End(const std::shared_ptr<LogListener>& listener) {
    {
        // The list changes in a block of its own: a call that is waited for below may itself log,
        // which needs this mutex.
        std::lock_guard lock(State().mutex);
        auto others = std::make_shared<LogListeners>(*State().listeners);
        std::erase(*others, listener);
        State().listeners = std::move(others);
    }
    // Inside its own call, taking the lock alone would wait for itself, so just the flag is set.
    // Otherwise the lock waits for running calls to finish, and the caller must hold nothing that
    // they need.
    if (IsCalling(*listener)) {
        listener->ended = true;
    } else {
        std::unique_lock lock(listener->inUse);
        listener->ended = true;
    }
}

Subscription Begin(std::function<void(const LogLine&)> call, bool mainThreadOnly) {
    auto listener = std::make_shared<LogListener>();
    listener->call = std::move(call);
    listener->mainThreadOnly = mainThreadOnly;
    std::lock_guard lock(State().mutex);
    auto all = std::make_shared<LogListeners>(*State().listeners);
    all->push_back(listener);
    State().listeners = std::move(all);
    return Subscription([listener] { End(listener); });
}

void Print(const LogLine& line) {
    // In the order of LogType, whose value is the index.
    static constexpr const char* marks[] = {"error: ", "assert: ", "warning: ", "", "exception: "};
    std::string text = marks[static_cast<int>(line.type)] + line.text + "\n";
    if (!line.trace.empty()) text += "    " + line.trace + "\n";
    std::fwrite(text.data(), 1, text.size(), stderr);
}

} // namespace

void Log::Write(LogType type, std::string text, std::string trace) {
    bool debug = type == LogType::Warning || (type == LogType::Log && text.starts_with("X "));
    if (debug && !State().debugLines) return;
    LogLine line{type, std::move(text), std::move(trace)};
    if (State().terminal) Print(line);
    std::shared_ptr<const LogListeners> listeners;
    {
        std::lock_guard lock(State().mutex);
        listeners = State().listeners;
    }
    // A line from another thread is skipped for a main-thread listener, not kept for later.
    for (auto& listener : *listeners)
        if (!listener->mainThreadOnly || OnMainThread()) Tell(*listener, line);
}

void Log::Exception(std::string_view where, const std::exception& error) {
    Write(LogType::Exception, fmt::format("[{}] {}", where, error.what()));
}

void Log::Caught(std::string_view where, std::string trace) {
    std::string reason = "unknown error";
    try {
        // Throws the handled exception again to learn its type; with none being handled, this ends
        // the program.
        throw;
    } catch (const std::exception& error) {
        reason = error.what();
    } catch (...) {
    }
    Write(LogType::Exception, fmt::format("[{}] {}", where, reason), std::move(trace));
}

Subscription Log::Listen(std::function<void(const LogLine&)> listener) { return Begin(std::move(listener), false); }

Subscription Log::ListenOnMain(std::function<void(const LogLine&)> listener) {
    return Begin(std::move(listener), true);
}

void Log::SetDebugLines(bool on) { State().debugLines = on; }
std::string PlaceOf(const std::type_info& lambda) {
    int status = 0;
    std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(lambda.name(), nullptr, nullptr, &status),
                                                     &std::free);
    std::string text = status == 0 ? name.get() : lambda.name();
    // Cuts off the lambda's own part: "lumora::VRButton::Awake()::{lambda()#1}" gives "from
    // lumora::VRButton::Awake()". Without "::" the whole name stays.
    return "from " + text.substr(0, text.rfind("::"));
}

void Log::SetTerminal(bool on) { State().terminal = on; }

} // namespace lumora
