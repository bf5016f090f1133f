/*
 * Asks the system which addresses this machine has, which one it uses towards a given target, and
 * which ones reach a whole local network. Routes are found by connecting a datagram socket and
 * reading its own end; devices and masks come from getifaddrs. Nothing is cached, so a change of
 * network shows at the next call. Looking up a name can block and so gets its own thread, with the
 * result given on the main thread.
 */
#include "engine/net/LocalAddress.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

namespace lumora {

namespace {

std::string AddressText(const sockaddr* address) {
    char text[NI_MAXHOST] = "";
    socklen_t size = address->sa_family == AF_INET ? sizeof(sockaddr_in) : sizeof(sockaddr_in6);
    getnameinfo(address, size, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
    return text;
}

// Blocks until the resolver answers. Only the first IPv4 address counts, even if the name has
// several.
std::string AddressBehind(const std::string& name) {
    addrinfo wanted{.ai_family = AF_INET, .ai_socktype = SOCK_DGRAM}, *found = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) return {};
    std::string address = AddressText(found->ai_addr);
    freeaddrinfo(found);
    return address;
}

} // namespace

// `far` must be a numeric address, IPv4 or IPv6: AI_NUMERICHOST keeps name servers out of it, and
// a name gives an empty result. Without SO_BROADCAST, the system would refuse to connect to a
// broadcast address.
std::string AddressTowards(const std::string& far) {
    addrinfo wanted{.ai_flags = AI_NUMERICHOST | AI_NUMERICSERV, .ai_socktype = SOCK_DGRAM}, *found = nullptr;
    if (getaddrinfo(far.c_str(), "65530", &wanted, &found) != 0) return {};
    int socket = ::socket(found->ai_family, SOCK_DGRAM | SOCK_CLOEXEC, 0), on = 1;
    sockaddr_storage address{};
    socklen_t length = sizeof address;
    auto* own = reinterpret_cast<sockaddr*>(&address);
    // Connecting the socket makes the system choose a route, without sending anything.
    bool known = socket >= 0 && setsockopt(socket, SOL_SOCKET, SO_BROADCAST, &on, sizeof on) == 0 &&
                 connect(socket, found->ai_addr, found->ai_addrlen) == 0 && getsockname(socket, own, &length) == 0;
    if (socket >= 0) close(socket);
    freeaddrinfo(found);
    return known ? AddressText(own) : std::string();
}

// Nobody has the addresses in these two.
std::string OutgoingAddress() { return AddressTowards("192.0.2.1"); }

std::string DefaultRoute() {
    std::string own = OutgoingAddress();
    return own.empty() ? AddressTowards("2001:db8::1") : own;
}

std::string BroadcastAddress(const std::string& address, const std::string& mask) {
    in_addr own, bits;
    char text[INET_ADDRSTRLEN] = "255.255.255.255";
    if (inet_pton(AF_INET, address.c_str(), &own) != 1 || inet_pton(AF_INET, mask.c_str(), &bits) != 1) return text;
    own.s_addr |= ~bits.s_addr;
    return inet_ntop(AF_INET, &own, text, sizeof text);
}

std::string BroadcastAddress(const std::string& ownAddress) {
    std::string mask;
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return BroadcastAddress(ownAddress, mask);
    for (ifaddrs* entry = first; entry; entry = entry->ifa_next)
        if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET && entry->ifa_netmask &&
            AddressText(entry->ifa_addr) == ownAddress)
            mask = AddressText(entry->ifa_netmask);
    freeifaddrs(first);
    return BroadcastAddress(ownAddress, mask);
}

/// The system sends "255.255.255.255" only into the network that leads out, and refuses it where none does.
void SendToEverybody(const std::function<bool(const std::string& address)>& send) {
    bool sent = send("255.255.255.255");
    std::string outgoing = OutgoingAddress();
    for (auto& own : OwnAddresses())
        if (!sent || (own != outgoing && !own.starts_with("127."))) send(BroadcastAddress(own));
}

Pending<std::string> LookUpHost(std::string name) {
    auto [pending, giver] = Pending<std::string>::Create();
    // On a thread of its own: a silent name server would hold up a worker, and the end of the program with it.
    std::thread([name = std::move(name), giver = giver] {
        // The lookup runs while the capture is initialised, still on this thread; only Give is
        // left to the main thread.
        PostToMain([giver, address = AddressBehind(name)] { giver.Give(address); });
    }).detach();
    return pending;
}

bool IsLoopback(std::string_view address) {
    // "127.0.0.999" is not an IP address but a name, and a name server would be asked for it.
    static const Pattern own(R"(^https?://([^/?#@\\]*@)?)"
                             R"((([a-z0-9-]+\.)?localhost|)"
                             R"(127(\.(25[0-5]|(2[0-4]|1\d|[1-9])?\d)){3}|\[::1\])(:\d+)?([/?#]|\z))",
                             Pattern::IgnoreCase);
    return own.Find(address).has_value();
}

bool IsSafeAddress(std::string_view address) {
    return StartsWithIgnoringCase(address, "https://") || IsLoopback(address);
}

std::vector<std::string> OwnAddresses() {
    std::vector<std::string> addresses;
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return addresses;
    // ifa_addr is null for a device without an address. Loopback counts as a device here, too.
    for (ifaddrs* entry = first; entry; entry = entry->ifa_next)
        if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET && (entry->ifa_flags & IFF_UP))
            addresses.push_back(AddressText(entry->ifa_addr));
    freeifaddrs(first);
    return addresses;
}

} // namespace lumora
