#pragma once

#include "engine/base/Files.h"
#include "engine/base/Json.h"

#include <nlohmann/json.hpp>

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace lumora {

/// A running Chromium and the pipe to it, on which messages of its DevTools protocol go both ways. The browser ends by
/// itself when the pipe closes, so it never outlives the player. Its profile is made for this run, and deleted after
/// it.
class BrowserProcess {
public:
    /// Looks for a browser on the PATH; empty when there is none.
    static Path FindProgram();

    BrowserProcess(Path program, std::vector<std::string> switches);
    /// Waits until the process is gone.
    ~BrowserProcess();

    void Send(const Json& message);
    /// The messages that have come, oldest first. Only some are returned at a time, so that a page that floods the pipe
    /// stalls no frame.
    std::deque<Json> Receive();

    /// Kills the process without waiting for its end.
    void Kill();
    /// `Silent`: the browser says no more. `Gone`: nothing is left of it.
    bool Silent() const { return silent; }
    bool Gone() const { return gone; }
    /// The process's number; 0 until it has started.
    int Id() const { return id; }

private:
    void Live(const Path& program, std::vector<std::string> switches, int farEnd);
    void Listen();
    void Take(std::string_view text);
    bool HasEnded() const;
    void Flush();

    int socket = -1;
    std::string unsent;
    std::atomic<int> id = 0;
    std::atomic<bool> silent = false, gone = false, killed = false;
    /// Guards the two fields below.
    std::mutex mutex;
    std::deque<Json> inbox;
    bool closing = false;
    std::condition_variable roomMade;
    std::thread thread;
};

} // namespace lumora
