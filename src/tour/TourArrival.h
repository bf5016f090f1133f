#pragma once

#include "engine/base/Failure.h"
#include "engine/base/Pending.h"

#include <string>
#include <string_view>

namespace lumora {

/// Continues when a tour's file has come, or has not: opens the tour at its first node and fetches its skin, or tells
/// the user what is wrong and leads to the menu. Its owner starts the tours.
class TourArrival {
public:
    /// Where a tour begins. An empty node stands for the tour's own start.
    struct Place {
        std::string node, pan;
    };
    /// Call this when a tour's file is about to be fetched.
    void Await(Place first);
    /// Takes the text of the file `TourState::loadingXmlPath + loadingXmlFile`. A newer text calls off an older one
    /// that is still being read.
    void OnTourXmlLoaded(std::string xml);
    void OnTourXmlError(const Failure& error) const;
    void OnTourXmlRefused(const Failure& reason) const;
    /// Tells the user that nothing can be fetched from this address. The open tour stays open.
    void Refuse(std::string_view address) const;
    /// Tells the user why the tour to which a mark or a script leads does not open. The open tour stays open.
    void StayHere(std::string_view reason) const;
    /// Closes a tour that shows nothing, and tells the user why. False where there is no menu to go to.
    bool OnNothingToSee(const std::string& reason) const;
    /// Call this when the tour is no longer wanted.
    void CallOff();

private:
    /// Called whenever a tour does not open. Leads to the menu or, where there is none, offers another try; whoever is
    /// led by a guide can also leave the program. `mayHelpToRepeat`: another try is offered in the menu too.
    void GiveUp(const std::string& message, bool mayHelpToRepeat = false) const;

    Place first;
    Pending<Failure> reading;
};

} // namespace lumora
