/*
 * Finds the address under which other devices in the local network can reach this one, and reads
 * port numbers from the preferences. The address of the route outwards is preferred; if there is
 * none, or it is not a local one, the addresses of all interfaces are searched.
 */
#include "foundation/NetworkTools.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/Preferences.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>

namespace lumora {

namespace {

std::string AddressText(const sockaddr* address) {
    char text[INET_ADDRSTRLEN] = "";
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(address)->sin_addr, text, sizeof text);
    return text;
}

/// The address from which this device would speak to the internet; empty without a way there. Nothing is sent.
std::string OutgoingAddress() {
    int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (socket < 0) return {};
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(65530)};
    inet_pton(AF_INET, "192.0.2.1", &address.sin_addr); // belongs to nobody
    socklen_t length = sizeof address;
    auto* any = reinterpret_cast<sockaddr*>(&address);
    // For a datagram socket, connect only picks the route. getsockname then overwrites the target
    // in address with the socket's own end.
    bool known = connect(socket, any, length) == 0 && getsockname(socket, any, &length) == 0;
    close(socket);
    return known ? AddressText(any) : std::string();
}

std::vector<std::string> OwnAddresses() {
    std::vector<std::string> addresses;
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return addresses;
    // An interface may have no address at all, so the pointer is tested before the family.
    for (ifaddrs* entry = first; entry; entry = entry->ifa_next)
        if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET && (entry->ifa_flags & IFF_UP))
            addresses.push_back(AddressText(entry->ifa_addr));
    freeifaddrs(first);
    return addresses;
}

} // namespace

std::string NetworkTools::GetLocalIP() {
    std::string outgoing = OutgoingAddress();
    return IsAccessibleIPAddress(outgoing) ? outgoing : ChooseLocalIP(OwnAddresses());
}

bool NetworkTools::IsAccessibleIPAddress(std::string_view address) {
    in_addr parsed;
    if (inet_pton(AF_INET, std::string(address).c_str(), &parsed) != 1) return false;
    uint32_t number = ntohl(parsed.s_addr);
    // Compares the leading bits of the private and link-local ranges. For 172 these are 12 bits: a
    // second byte of 20 has the upper half 1 and matches, while 32 has 2 and does not.
    return number >> 24 == 10 || number >> 20 == (172 << 4 | 1) || number >> 16 == (192 << 8 | 168) ||
           number >> 16 == (169 << 8 | 254);
}

std::string NetworkTools::ChooseLocalIP(const std::vector<std::string>& addresses) {
    std::string likeliest = "127.0.0.1";
    for (auto& address : addresses) {
        if (address.starts_with("192.168.") || address.starts_with("10.") || address.starts_with("172.16."))
            return address;
        // Only the first of these is kept, and the search goes on, since a later address with a
        // preferred prefix still wins.
        if (likeliest == "127.0.0.1" && IsAccessibleIPAddress(address)) likeliest = address;
    }
    return likeliest;
}

int NetworkTools::GetPortPref(std::string_view key, int defaultPort) {
    int port = Preferences::GetInt("global", key);
    // A stored 80 is refused, for instance; the default then replaces it in the preferences too.
    if (port >= 1024 && port <= 65535) return port;
    Log::Info("[NetworkTools GetPortPref] {}={} out of range, resetting to {}", key, port, defaultPort);
    Preferences::SetInt("global", key, defaultPort, true);
    return defaultPort;
}

} // namespace lumora
