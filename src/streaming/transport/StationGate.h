#pragma once

#include <mutex>
#include <set>
#include <string>

namespace lumora {

/// The stations to which a headset shows its view: all others are refused. Any thread.
class StationGate {
public:
    /// Admits a station that has shown this edition's project code, or that is named in the settings.
    void Admit(const std::string& address) {
        std::lock_guard lock(mutex);
        known.insert(address);
    }
    /// On: admits every station.
    void SetOpen(bool toAll) {
        std::lock_guard lock(mutex);
        open = toAll;
    }
    bool Admits(const std::string& address) const {
        std::lock_guard lock(mutex);
        return open || known.contains(address);
    }

private:
    mutable std::mutex mutex;
    std::set<std::string> known;
    bool open = false;
};

} // namespace lumora
