#pragma once

#include "engine/base/Pending.h"

#include <string>
#include <string_view>

namespace lumora {

/// Continues when a tour's file has come, or has not: opens the tour at its first node and fetches its skin, or tells
/// the user what is wrong and leads to the menu. Its owner starts the tours.
class TourArrival {
public:
    /// Takes the text of the file `TourState::loadingXmlPath + loadingXmlFile`. A newer text calls off an older one
    /// that is still being read.
    void OnTourXmlLoaded(std::string xml);
    /// `error` is the reason from the download.
    void OnTourXmlError(std::string_view error);
    void OnTourXmlRefused(std::string_view reason);
    /// Tells the user that nothing can be fetched from this address. The open tour stays open.
    static void Refuse(std::string_view address);
    /// Call this when another tour is about to be fetched.
    void CallOff() { reading = {}; }

private:
    Pending<std::string> reading;
};

} // namespace lumora
