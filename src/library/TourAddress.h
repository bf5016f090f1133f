#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// What a user typed as a tour, found: the address of its XML file or of its folder on the web, or one sentence on why
/// there is none.
struct FoundTour {
    std::string address, error;
};

/// Takes a folder, an XML file, a page beside one, or a web address.
FoundTour FindTour(std::string_view typed);

} // namespace lumora
