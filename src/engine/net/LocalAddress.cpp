#include "engine/net/LocalAddress.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace lumora {

namespace {

std::string AddressText(const sockaddr* address) {
    char text[INET_ADDRSTRLEN] = "";
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(address)->sin_addr, text, sizeof text);
    return text;
}

} // namespace

std::string OutgoingAddress() {
    int socket = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (socket < 0) return {};
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(65530)};
    inet_pton(AF_INET, "192.0.2.1", &address.sin_addr); // belongs to nobody
    socklen_t length = sizeof address;
    auto* any = reinterpret_cast<sockaddr*>(&address);
    bool known = connect(socket, any, length) == 0 && getsockname(socket, any, &length) == 0;
    close(socket);
    return known ? AddressText(any) : std::string();
}

std::vector<std::string> OwnAddresses() {
    std::vector<std::string> addresses;
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return addresses;
    for (ifaddrs* entry = first; entry; entry = entry->ifa_next)
        if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET && (entry->ifa_flags & IFF_UP))
            addresses.push_back(AddressText(entry->ifa_addr));
    freeifaddrs(first);
    return addresses;
}

} // namespace lumora
