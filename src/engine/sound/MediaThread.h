#pragma once

#include <functional>
#include <stop_token>

namespace lumora {

/// A thread for as long as a sound or film is open: it may wait for a server, which no worker of the pool should.
/// Nobody waits for its end, so its work must own everything that it touches.
class MediaThread {
public:
    explicit MediaThread(std::function<void(std::stop_token)> work);
    MediaThread(const MediaThread&) = delete;
    ~MediaThread() { stop.request_stop(); }

    /// Waits until all these threads have ended, but no longer than this many real seconds; false when some still run.
    static bool WaitForAll(double seconds);

private:
    std::stop_source stop;
};

} // namespace lumora
