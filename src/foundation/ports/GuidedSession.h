#pragma once

#include "engine/scene/Object.h"
#include "foundation/ports/Port.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace lumora {

/// How this device takes part in a guided session. The defaults mean: no session.
struct SessionStatus {
    bool available = false; ///< networking runs on this device
    bool joined = false;    ///< the local user has joined; the rest is about that user
    bool guide = false, host = false;
    bool following = false, locked = false, locking = false;
    /// The user who has locked this one has a question open.
    bool leaderAsks = false;
    /// `viewed`: another user watches this one; `viewing`: this user watches another.
    bool viewed = false, viewing = false;
    bool repeating = false; ///< the present action repeats another user's click
    bool obeying = false;   ///< the same, and it is the guide's who has locked this user
    bool near = false;      ///< that user's device is another player on this machine
    bool cameraSynced = false;
    int randomSeedBase = 0; ///< 0: the device's own seed

    /// Whether the present action repeats the click of a user whom this one only watches, and who changes nothing here
    /// that stays.
    bool RepeatsWatched() const { return repeating && viewing; }
};

/// What the rest of the program asks and tells the guided session.
class GuidedSession : public Port<GuidedSession> {
public:
    virtual SessionStatus Status() const { return {}; }
    /// Where an action happens.
    enum class Reach {
        Here,       ///< on this device alone: the session hears of its clicks
        Everywhere, ///< on the other devices by itself
        ByTour,     ///< the same, and no user has asked for it: the tour does it
        Repeated    ///< the same, and it repeats another user's click
    };
    /// Makes other devices call the method on the object at the same scene path.
    void SendClick(std::string_view description, const Object& target, std::string_view component,
                   std::string_view method, std::string_view parameter = {}) {
        if (Unsent::Now() == Reach::Here) TakeClick(description, target, component, method, parameter);
    }
    /// The same for what other devices can't take from the click that they have: they get it after that click.
    void SendOutcome(std::string_view description, const Object& target, std::string_view component,
                     std::string_view method, std::string_view parameter) {
        if (Unsent::Now() != Reach::Repeated) TakeClick(description, target, component, method, parameter);
    }
    /// While an object of this class exists, none of the clicks of the present action is sent. The other devices have
    /// the one that caused it, or start it as this device does, and more would count twice there; or it is not their
    /// matter.
    class Unsent {
    public:
        explicit Unsent(bool on = true) : Unsent(on ? Reach::Everywhere : Reach::Here) {}
        explicit Unsent(Reach reach) : before(std::exchange(now, std::max(now, reach))) {}
        Unsent(const Unsent&) = delete;
        ~Unsent() { now = before; }
        /// An action that goes on later must keep this, and set up the same again.
        static Reach Now() { return now; }
        /// The same action for later, as a part of the present one.
        template <class F> static auto Later(F action) {
            return [reach = now, action = std::move(action)] {
                Unsent again(reach);
                action();
            };
        }

    private:
        const Reach before;
        static inline Reach now = Reach::Here;
    };
    virtual void SendVideoSync(const Object& /*player*/, std::string_view /*address*/, bool /*playing*/,
                               double /*seconds*/) {}
    virtual void UpdatePlayerPano(std::string_view /*tourXml*/, std::string_view /*nodeId*/,
                                  std::string_view /*targetPan*/) {}
    /// Leaves the view of another user; false when none is shown.
    virtual bool StopWatching() { return false; }
    virtual void SendArrows(glm::vec3 /*direction*/, bool /*show*/) {}

protected:
    virtual void TakeClick(std::string_view /*description*/, const Object& /*target*/, std::string_view /*component*/,
                           std::string_view /*method*/, std::string_view /*parameter*/) {}
};

} // namespace lumora
