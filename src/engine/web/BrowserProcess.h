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

/// A running Chromium and the pipe to it, on which messages of its DevTools protocol go both ways. It ends by itself
/// when the pipe does: so it never outlives the player. Its profile is made for this run, and goes with it.
class BrowserProcess {
public:
    /// Of the browsers on the PATH; empty where there is none.
    static Path FindProgram();

    BrowserProcess(Path program, std::vector<std::string> switches);
    /// Waits until it is gone.
    ~BrowserProcess();

    void Send(const Json& message);
    /// What has come, oldest first; only so much that a page that floods the pipe stalls no frame.
    std::deque<Json> Receive();

    /// Without waiting for it.
    void Kill();
    /// It says no more; and nothing is left of it.
    bool Silent() const { return silent; }
    bool Gone() const { return gone; }
    /// 0 until it has started.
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
    /// Guards the two below.
    std::mutex mutex;
    std::deque<Json> inbox;
    bool closing = false;
    std::condition_variable roomMade;
    std::thread thread;
};

} // namespace lumora
