#pragma once

#include <string>
#include <string_view>

namespace lumora {

// Each device keeps its tours in folders of its own, so they name them to each other as "storage://", "storageext://"
// and "stream://" (those that come with the player), or by their web address.

/// Empty for a file that no other device could find.
std::string SharedAddress(std::string_view address);
/// The same for a tour. One outside these folders is looked for elsewhere by its own folder's name.
std::string SharedTourAddress(std::string_view address);
/// The address on this device; empty for one that leaves the folders for tours.
std::string OwnAddress(std::string_view shared);

} // namespace lumora
