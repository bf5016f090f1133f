#pragma once

#include "engine/scene/Component.h"
#include "foundation/ports/GuidedSession.h"
#include "state/tour/Navigator.h"
#include "tour/TourFileLoader.h"
#include "xr/devices/DeviceUse.h"

#include <functional>
#include <string>

namespace lumora {

/// The tour that comes next. It is read while the open one stays, so that nobody loses his place for one that can't be
/// opened.
class NextTour : public Component {
public:
    enum class AskedBy {
        Visitor, ///< who waits, and is told so
        Tour,    ///< the open tour, by itself
        Nobody   ///< a screen without a visitor
    };
    struct Wish {
        AskedBy by = AskedBy::Visitor;
        /// Asked before each try: a server may have named another tour since.
        std::function<Address()> tour;
        /// Empty where the address is the tour's own.
        Navigator::FindTour find;
        /// Where it begins; empty: at its own start.
        std::string node;
        std::function<void(const Address& tour, const TourFiles&)> open;
        /// Called when it can't be opened, with the reason in the user's language. True: it is tried again.
        std::function<bool(const Failure&, const std::string& words)> fails;
        /// The tour opens as a part of the present action.
        GuidedSession::Reach reach = GuidedSession::Unsent::Now();
    };
    /// A visitor's last wish counts. What nobody has clicked waits until that has opened or failed, and until no guide
    /// leads this device. What the tour wants waits for whoever is in the menu, too, and what then comes late for
    /// whoever reads, watches or types; but for no one who has used nothing for a minute. The same wish again changes
    /// nothing.
    void Want(Wish wanted);
    /// Whether a visitor waits for a tour.
    bool IsAwaited() const { return visitors.going.Running(); }
    /// Call this when the visitor has changed his mind.
    void ForgetVisitors() { visitors.going.Stop(); }
    /// Call this when another tour is opened, or the visitor goes on in the open one.
    void Forget();
    /// The address in a form that can be fetched; empty when it leaves its folder, or points into a package.
    static Address Resolve(const Address& asked, TourType type = TourType::Storage);

    /// A guide who leads this device by now has priority over its visitor, and so has a visitor whom its user watches.
    void Update() override;

private:
    struct Way {
        Wish wish;
        RoutineHandle going;
        double since = 0;
    };
    Routine Go(Wish asked);
    /// Whether a tour that nobody has clicked may take the place of the open one.
    bool IsFree() const;

    Way visitors, others;
    DeviceUse devices;
    double lastUse = 0;
};

} // namespace lumora
