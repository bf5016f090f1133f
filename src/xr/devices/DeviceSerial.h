#pragma once

#include <string>

namespace lumora {

/// Finds the serial by which guides and servers know this device. It is stored in AppInfo, and kept over runs.
class DeviceSerial {
public:
    /// Call this at the start. Where the maker's service decides about the serial, the one from the last run is used
    /// until then.
    static void Begin();
    /// Takes the serial from the maker's service. An empty one leaves the system's.
    static void Settle(const std::string& equipmentSerial);
    /// Chooses between the system's serial and the device's id, which replaces a serial that says nothing.
    static std::string Choose(std::string serial, const std::string& deviceId);
};

} // namespace lumora
