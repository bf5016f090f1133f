#pragma once

#include "engine/scene/Routine.h"

#include <string>
#include <string_view>

namespace lumora {

// Every device keeps its tours in its own folders. So devices name tours as "storage://", "storageext://" and
// "stream://" (those that come with the player), or by their web address.

/// The address for other devices; empty for a file that they could not find.
std::string SharedAddress(std::string_view address);
/// The address of a tour for other devices. A tour outside these folders is named by its own folder, and others look
/// for that.
std::string SharedTourAddress(std::string_view address);
/// The address on this device; empty for one that leaves the folders for tours.
std::string OwnAddress(std::string_view shared);
/// Finds a tour here that may have come in another way: as a package, whose folder is in "Tours", or on a memory card.
/// Many exports give their folder the same name: of several tours, the one with this title counts. `own` is this user's
/// own tour, which may lie anywhere, and then the answer.
Routine FindOwnTour(std::string shared, std::string title, std::string& own);

} // namespace lumora
