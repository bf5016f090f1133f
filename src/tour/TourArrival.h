#pragma once

#include "engine/base/Pending.h"

#include <string>
#include <string_view>

namespace lumora {

/// What follows when a tour's file has come, or has not: the tour opens at its first node and its skin is fetched, or
/// the user is told what is wrong and ends in the menu. Its owner starts the tours.
class TourArrival {
public:
    /// The text of the file `TourState::loadingXmlPath + loadingXmlFile`. A newer one calls off an older one that is
    /// still being read.
    void OnTourXmlLoaded(std::string xml);
    /// `error` is what the fetch said.
    void OnTourXmlError(std::string_view error);
    void OnTourXmlRefused(std::string_view reason);
    /// Nothing can be fetched from this address; what is open stays open.
    static void Refuse(std::string_view address);
    /// Another tour is about to be fetched.
    void CallOff() { reading = {}; }

private:
    Pending<std::string> reading;
};

} // namespace lumora
