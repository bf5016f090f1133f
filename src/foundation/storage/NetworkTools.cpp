#include "foundation/storage/NetworkTools.h"

#include "engine/base/Log.h"
#include "engine/net/LocalAddress.h"

#include <arpa/inet.h>

namespace lumora {

std::string NetworkTools::GetLocalIP() {
    std::string outgoing = OutgoingAddress();
    return IsAccessibleIPAddress(outgoing) ? outgoing : ChooseLocalIP(OwnAddresses());
}

bool NetworkTools::IsAccessibleIPAddress(std::string_view address) {
    in_addr parsed;
    if (inet_pton(AF_INET, std::string(address).c_str(), &parsed) != 1) return false;
    uint32_t number = ntohl(parsed.s_addr);
    return number >> 24 == 10 || number >> 20 == (172 << 4 | 1) || number >> 16 == (192 << 8 | 168) ||
           number >> 16 == (169 << 8 | 254);
}

std::string NetworkTools::ChooseLocalIP(const std::vector<std::string>& addresses) {
    std::string likeliest = "127.0.0.1";
    for (auto& address : addresses) {
        if (address.starts_with("192.168.") || address.starts_with("10.") || address.starts_with("172.16."))
            return address;
        if (likeliest == "127.0.0.1" && IsAccessibleIPAddress(address)) likeliest = address;
    }
    return likeliest;
}

int NetworkTools::GetPortPref(Preference<int>& preference) {
    int port = preference.Get(), standard = preference.Standard();
    if (port >= 1024 && port <= 65535) return port;
    Log::Info("[NetworkTools GetPortPref] {}={} out of range, resetting to {}", preference.name, port, standard);
    preference.Set(standard);
    return standard;
}

} // namespace lumora
