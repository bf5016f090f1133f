#pragma once

#include "foundation/preferences/Preference.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The device in its network.
class NetworkTools {
public:
    /// The address under which others in the local network find this device; "127.0.0.1" without one. Each call asks
    /// the system: LumoraConfig::localIP keeps the answer.
    static std::string GetLocalIP();
    /// An IPv4 address within a local network.
    static bool IsAccessibleIPAddress(std::string_view address);
    /// The likeliest of a device's addresses: home and office networks before those of virtual machines.
    static std::string ChooseLocalIP(const std::vector<std::string>& addresses);

    /// The port that the user has chosen. A port that programs may not use is replaced by the standard one.
    static int GetPortPref(Preference<int>& preference);

    /// The device's address as seen from the internet; empty until it is known.
    static inline std::string externalIP;
};

} // namespace lumora
