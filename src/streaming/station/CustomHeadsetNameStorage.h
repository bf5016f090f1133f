#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// The names that the guide has given to headsets, by their serial number. Where several have the same, their full ids
/// stand in its place.
class CustomHeadsetNameStorage {
public:
    /// An empty name removes the guide's name.
    static void SetName(const std::string& deviceSerial, std::string_view customName);
    /// Empty when the guide has given no name.
    static std::string GetName(const std::string& deviceSerial);
};

} // namespace lumora
