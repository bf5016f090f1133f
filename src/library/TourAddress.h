#pragma once

#include "engine/base/Files.h"

#include <string>
#include <string_view>

namespace lumora {

/// The result for a text that a user typed as a tour: the address of its XML file or of its folder on the web, or one
/// sentence on why there is none.
struct FoundTour {
    std::string address, error;
};

/// Takes a folder, an XML file, a page beside one, or a web address.
FoundTour FindTour(std::string_view typed);

/// The tour's XML file directly in this folder; empty when it holds no tour. Any thread.
Path TourFileIn(const Path& folder);
/// The tour's XML file in this folder, or in its only subfolder: exports are often zipped with a folder around them.
Path TourFileBelow(const Path& folder);

} // namespace lumora
