#include "engine/net/TourReach.h"

#include <algorithm>
#include <arpa/inet.h>
#include <cstdlib>
#include <mutex>
#include <netdb.h>
#include <netinet/in.h>
#include <utility>

namespace lumora {

namespace {

std::mutex currentMutex;
TourReach current;
bool suspended = false;

bool IsPrivate(uint32_t address) {
    // This host, private networks, those behind a provider's router, this machine, link-local, and groups of machines.
    constexpr std::pair<uint32_t, int> networks[] = {{0x00000000, 8},  {0x0A000000, 8},  {0x64400000, 10},
                                                     {0x7F000000, 8},  {0xA9FE0000, 16}, {0xAC100000, 12},
                                                     {0xC0A80000, 16}, {0xE0000000, 3}};
    for (auto [network, bits] : networks)
        if (address >> (32 - bits) == network >> (32 - bits)) return true;
    return false;
}

uint32_t LastFour(const in6_addr& address) {
    const uint8_t* bytes = address.s6_addr + 12;
    return uint32_t(bytes[0]) << 24 | uint32_t(bytes[1]) << 16 | uint32_t(bytes[2]) << 8 | bytes[3];
}

bool IsPrivate(const in6_addr& address) {
    const uint8_t* bytes = address.s6_addr;
    constexpr uint8_t translated[] = {0, 0x64, 0xFF, 0x9B, 0, 0, 0, 0, 0, 0, 0, 0};
    if (IN6_IS_ADDR_V4MAPPED(&address) || std::equal(std::begin(translated), std::end(translated), bytes))
        return IsPrivate(LastFour(address));
    bool isUnicast = (bytes[0] & 0xE0) == 0x20;
    return !isUnicast;
}

std::string NumberOf(const sockaddr* machine) {
    char text[NI_MAXHOST] = "";
    socklen_t size = machine->sa_family == AF_INET ? sizeof(sockaddr_in) : sizeof(sockaddr_in6);
    getnameinfo(machine, size, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
    return text;
}

} // namespace

void TourReach::SetCurrent(TourReach reach) {
    std::lock_guard lock(currentMutex);
    current = std::move(reach);
}

void TourReach::Suspend(bool on) {
    std::lock_guard lock(currentMutex);
    suspended = on;
}

TourReach TourReach::Current() {
    std::lock_guard lock(currentMutex);
    return suspended ? TourReach() : current;
}

bool TourReach::HasProxy() {
    for (auto name : {"http_proxy", "https_proxy", "HTTPS_PROXY", "all_proxy", "ALL_PROXY"})
        if (const char* value = std::getenv(name); value && *value) return true;
    return false;
}

bool TourReach::Allows(const sockaddr* machine) const {
    if (!Limited() || HasProxy()) return true;
    if (machine->sa_family == AF_INET) {
        auto* four = reinterpret_cast<const sockaddr_in*>(machine);
        if (!IsPrivate(ntohl(four->sin_addr.s_addr))) return true;
    } else if (machine->sa_family == AF_INET6) {
        if (!IsPrivate(reinterpret_cast<const sockaddr_in6*>(machine)->sin6_addr)) return true;
    }
    return NumberOf(machine) == origin;
}

bool TourReach::Allows(const std::string& machine) const {
    if (!Limited()) return true;
    addrinfo wanted{.ai_flags = AI_NUMERICHOST, .ai_socktype = SOCK_STREAM}, *found = nullptr;
    if (getaddrinfo(machine.c_str(), nullptr, &wanted, &found) != 0) return false;
    bool allowed = Allows(found->ai_addr);
    freeaddrinfo(found);
    return allowed;
}

} // namespace lumora
