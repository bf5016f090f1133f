#pragma once

#include <mutex>
#include <set>
#include <string>

namespace lumora {

/// Which stations a headset shows itself to: nobody watches unasked. Any thread.
class StationGate {
public:
    /// One that has shown this edition's project code, or that the settings name.
    void Admit(const std::string& address) {
        std::lock_guard lock(mutex);
        known.insert(address);
    }
    /// Lets everybody in, known or not.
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
