#pragma once

#include <string>

namespace lumora {

/// A name for a tour that has none: that of the folder that holds it.
std::string NameOfFolder(const std::string& address);

} // namespace lumora
