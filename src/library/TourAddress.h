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
/// Whether a file or folder is kept from this user by its owner, so that nobody can say what is there.
bool MayNotRead(const Path& path);

/// The tour's XML file in this folder, or the one nearest to it below: exports are often packed with folders around
/// them. Any thread.
Path TourFileBelow(const Path& folder);
/// Whether a folder's name says that no tour of the user lies in it. Some systems add such folders to every archive.
bool LiesAside(std::string_view name);

} // namespace lumora
