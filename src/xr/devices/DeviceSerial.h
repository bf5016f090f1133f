#pragma once

#include <string>

namespace lumora {

/// Finds the serial by which guides and servers know this device, and keeps it in AppInfo and over runs.
class DeviceSerial {
public:
    /// At the start. Where the maker's service has the last word, that of the run before stands until then.
    static void Begin();
    /// An empty one leaves the system's.
    static void Settle(const std::string& equipmentSerial);
    /// From what the system calls its serial, and the id that stands in for one that says nothing.
    static std::string Choose(std::string serial, const std::string& deviceId);
};

} // namespace lumora
