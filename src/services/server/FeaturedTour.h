#pragma once

#include "state/tour/TourLists.h"

namespace lumora {

/// A tour as a server features it.
struct FeaturedTour {
    std::string url, title, author, image;
};

/// Adds it to a list; relative addresses go from the folder of `source`. The first one of an address counts.
void AddFeaturedTour(TourList& tours, std::string_view source, const FeaturedTour& featured);

} // namespace lumora
