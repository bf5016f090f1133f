#pragma once

#include "engine/scene/Object.h"
#include "foundation/ports/Port.h"

#include <string_view>
#include <utility>

namespace lumora {

/// How this device stands in a guided session. As it stands here: no session.
struct SessionStatus {
    bool available = false; ///< networking runs on this device
    bool joined = false;    ///< the local user has joined; the rest is about that user
    bool guide = false, host = false, client = false;
    bool following = false, locked = false, locking = false;
    bool viewed = false, viewing = false; ///< is watched; watches another
    bool repeating = false;               ///< what happens just now repeats another user's click
    bool cameraSynced = false;
    int randomSeedBase = 0; ///< 0: the device's own seed
};

/// What the rest of the house asks and tells the guided session.
class GuidedSession : public Port<GuidedSession> {
public:
    virtual SessionStatus Status() const { return {}; }
    /// Other devices call the method on the object at the same scene path.
    void SendClick(std::string_view description, const Object& target, std::string_view component,
                   std::string_view method, std::string_view parameter = {}) {
        if (!Everywhere::Now()) TakeClick(description, target, component, method, parameter);
    }
    /// While one stands, the other devices do the same by themselves: they have the click that it comes of, or start it
    /// as this one does. No click of it is sent, or it would count twice there.
    class Everywhere {
    public:
        explicit Everywhere(bool on = true) : before(std::exchange(now, now || on)) {}
        Everywhere(const Everywhere&) = delete;
        ~Everywhere() { now = before; }
        /// For what goes on later: it is to stand there again.
        static bool Now() { return now; }

    private:
        const bool before;
        static inline bool now = false;
    };
    virtual void SendVideoSync(const Object& /*player*/, std::string_view /*address*/, bool /*playing*/,
                               double /*seconds*/) {}
    virtual void UpdatePlayerPano(std::string_view /*tourXml*/, std::string_view /*nodeId*/,
                                  std::string_view /*targetPan*/) {}
    virtual void SendArrows(glm::vec3 /*direction*/, bool /*show*/) {}

protected:
    virtual void TakeClick(std::string_view /*description*/, const Object& /*target*/, std::string_view /*component*/,
                           std::string_view /*method*/, std::string_view /*parameter*/) {}
};

} // namespace lumora
