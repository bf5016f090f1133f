#pragma once

#include <mutex>
#include <set>
#include <string>

namespace lumora {

/// The stations to which a headset shows its view: all others are refused. Any thread.
class StationGate {
public:
    /// Admits a station that has shown this edition's project code, unless the user goes on alone.
    void Admit(const std::string& address) {
        std::lock_guard lock(mutex);
        known.insert(address);
    }
    /// Admits the stations that are named in the settings, in place of those that were.
    void SetNamed(std::set<std::string> addresses) {
        std::lock_guard lock(mutex);
        named = std::move(addresses);
    }
    /// On: admits every station.
    void SetOpen(bool toAll) {
        std::lock_guard lock(mutex);
        open = toAll;
    }
    /// On: the user has left the guided visit, so that only the settings still admit somebody.
    void SetAlone(bool on) {
        std::lock_guard lock(mutex);
        alone = on;
    }
    bool Admits(const std::string& address) const {
        std::lock_guard lock(mutex);
        return open || named.contains(address) || (!alone && known.contains(address));
    }
    /// Whether every station is refused.
    bool IsShut() const {
        std::lock_guard lock(mutex);
        return alone && !open && named.empty();
    }

private:
    mutable std::mutex mutex;
    std::set<std::string> known, named;
    bool open = false, alone = false;
};

} // namespace lumora
