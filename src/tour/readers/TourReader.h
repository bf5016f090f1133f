#pragma once

#include "engine/base/Pending.h"
#include "tour/readers/TourReading.h"

#include <string>
#include <string_view>

namespace lumora {

/// Opens a tour from the text of its file, Pano2VR's or krpano's.
class TourReader {
public:
    /// Reads the text on a worker and then makes it the open tour, at once and as a whole. Addresses in it start from
    /// `TourState::loadingXmlPath`. Where the answer is a failure, no tour has been opened.
    /// Dropping the answer calls off the reading. `forceNode` has priority over the tour's own start node.
    static Pending<Failure> ReadTour(std::string text, std::string forceNode = {});

    /// Reads the text on a worker, and opens nothing.
    static Pending<std::shared_ptr<TourReading>> Look(std::string text);

    /// The part that can run on any thread.
    static TourReading Parse(std::string_view text, const TourReadOptions& options);
    /// The part that needs settings, preferences and folders.
    static Failure Open(TourReading reading, const std::string& forceNode);
};

} // namespace lumora
