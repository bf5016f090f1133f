#pragma once

#include "state/tour/TourLists.h"

namespace lumora {

/// A tour as a server features it.
struct FeaturedTour {
    std::string url, title, author, image;
};

/// Whether this machine itself has answered at a server's address. Only then may its answer name what lies here: any
/// other server would have this device ask its own machine.
bool IsOnThisMachine(std::string_view server);

/// Adds the tour to a list. Relative addresses start from the folder of `source`. When two tours have the same address,
/// the first one counts.
void AddFeaturedTour(TourList& tours, std::string_view source, const FeaturedTour& featured);

} // namespace lumora
