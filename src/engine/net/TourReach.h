#pragma once

#include <string>

struct sockaddr;

namespace lumora {

/// The machines that may be asked for the open tour. A tour from the internet asks nothing in its viewer's own network:
/// neither this machine nor a device near it. A tour from a private address, such as a school's server, may ask that
/// machine too.
class TourReach {
public:
    /// `origin` is the numeric address of the machine that the tour has come from. Without one, as for a tour on this
    /// machine and for what the program itself asks, there is no limit.
    explicit TourReach(std::string origin = {}) : origin(std::move(origin)) {}
    const std::string& Origin() const { return origin; }

    /// What holds for the open tour from now on. Any thread, as for the next two.
    static void SetCurrent(TourReach reach);
    /// While the menu is shown, the user is asking and not the tour.
    static void Suspend(bool on);
    /// The limits that hold now. Keep a copy for what a tour leaves to be done later.
    static TourReach Current();

    /// Whether the network has a proxy. It looks up the names, so that the machines behind them are not known here, and
    /// none is refused.
    static bool HasProxy();

    bool Limited() const { return !origin.empty(); }
    /// Whether this machine may be asked.
    bool Allows(const sockaddr* machine) const;
    bool Allows(const std::string& machine) const;

private:
    std::string origin;
};

} // namespace lumora
