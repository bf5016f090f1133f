#pragma once

#include "engine/base/Failure.h"
#include "engine/scene/Routine.h"
#include "state/tour/TourState.h"

#include <string>
#include <vector>

namespace lumora {

/// Finds a node that can be shown, in a tour that need not be open: asks for one picture of each of these nodes, until
/// one comes. `found` stays empty where the first few have none, or where the server fails; `why` is the first reason.
/// What a node without pictures shows is not asked for, so it counts as found.
Routine FindSights(const TourData& tour, Address file, std::vector<std::string> nodes, std::string& found,
                   Failure& why);

/// Tells users why no picture of a node has come.
std::string WhyDark(const Failure& why);

} // namespace lumora
