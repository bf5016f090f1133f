#include "engine/net/TourReach.h"

#include "engine/base/Texts.h"

#include <arpa/inet.h>
#include <glib.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>

#include <algorithm>
#include <span>
#include <utility>

namespace lumora {

namespace {

/// The bytes of a machine's address: four also where a newer address wraps an older one. None for what is no machine.
std::span<const uint8_t> BytesOf(const sockaddr* machine) {
    constexpr uint8_t translated[] = {0, 0x64, 0xFF, 0x9B, 0, 0, 0, 0, 0, 0, 0, 0};
    if (machine->sa_family == AF_INET)
        return {reinterpret_cast<const uint8_t*>(&reinterpret_cast<const sockaddr_in*>(machine)->sin_addr), 4};
    if (machine->sa_family != AF_INET6) return {};
    const in6_addr& address = reinterpret_cast<const sockaddr_in6*>(machine)->sin6_addr;
    std::span<const uint8_t> bytes = address.s6_addr;
    bool isOlder =
        IN6_IS_ADDR_V4MAPPED(&address) || std::equal(std::begin(translated), std::end(translated), bytes.data());
    return isOlder ? bytes.last(4) : bytes;
}

/// Whether an address has the same beginning as another, as far as the mask has ones.
bool AreAlike(std::span<const uint8_t> one, std::span<const uint8_t> other, std::span<const uint8_t> mask) {
    if (one.size() != other.size() || one.size() != mask.size()) return false;
    for (size_t i = 0; i < one.size(); i++)
        if ((one[i] ^ other[i]) & mask[i]) return false;
    return true;
}

/// Whether nobody on the internet has such an address.
bool IsReserved(std::span<const uint8_t> address) {
    // This host, private networks, those behind a provider's router, this machine, link-local, and groups of machines.
    constexpr std::pair<uint32_t, int> networks[] = {{0x00000000, 8},  {0x0A000000, 8},  {0x64400000, 10},
                                                     {0x7F000000, 8},  {0xA9FE0000, 16}, {0xAC100000, 12},
                                                     {0xC0A80000, 16}, {0xE0000000, 3}};
    if (address.size() != 4) return address.empty() || (address[0] & 0xE0) != 0x20;
    uint32_t number = uint32_t(address[0]) << 24 | uint32_t(address[1]) << 16 | uint32_t(address[2]) << 8 | address[3];
    return std::ranges::any_of(networks, [number](auto& known) {
        return number >> (32 - known.second) == known.first >> (32 - known.second);
    });
}

/// Whether it is this machine or one near it under a public address: servers see that of everybody who asks them.
bool IsNear(std::span<const uint8_t> address) {
    ifaddrs* devices = nullptr;
    if (getifaddrs(&devices) != 0) return false;
    bool isNear = false;
    for (ifaddrs* device = devices; device && !isNear; device = device->ifa_next)
        isNear = device->ifa_addr && device->ifa_netmask && !(device->ifa_flags & IFF_LOOPBACK) &&
                 AreAlike(address, BytesOf(device->ifa_addr), BytesOf(device->ifa_netmask));
    freeifaddrs(devices);
    return isNear;
}

bool IsPrivate(const sockaddr* machine) {
    std::span<const uint8_t> address = BytesOf(machine);
    return IsReserved(address) || IsNear(address);
}

constexpr const char* thisMachine = "127.0.0.1";

/// Whether it is a way to this machine that others don't have: "localhost" leads to two of them, and so does an address
/// of zeros.
bool IsThisMachine(const sockaddr* machine) {
    std::span<const uint8_t> address = BytesOf(machine);
    if (address.size() == 4) return address[0] == 127 || address[0] == 0;
    return !address.empty() && address.back() <= 1 && std::ranges::count(address, 0) >= 15;
}

/// One text for each machine.
std::string NumberOf(const sockaddr* machine) {
    if (IsThisMachine(machine)) return thisMachine;
    char text[NI_MAXHOST] = "";
    socklen_t size = machine->sa_family == AF_INET ? sizeof(sockaddr_in) : sizeof(sockaddr_in6);
    getnameinfo(machine, size, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
    return text;
}

/// The name as a resolver reads it: without escapes and brackets, and with digits and dots of other scripts as ours.
std::string PlainName(std::string_view server) {
    std::string name = UnescapeUrl(server);
    if (name.starts_with('[') && name.ends_with(']')) name = name.substr(1, name.size() - 2);
    // The library would read past the end of half a letter.
    if (char* plain = IsUtf8(name) ? g_hostname_to_ascii(name.c_str()) : nullptr) {
        name = plain;
        g_free(plain);
    }
    while (name.ends_with('.')) name.pop_back();
    return LowerAscii(name);
}

/// The private machine that a server's name tells by itself, always in the same notation; empty for any other server.
std::string PrivateMachine(std::string_view server) {
    std::string name = PlainName(server);
    if (name == "localhost" || name.ends_with(".localhost")) return thisMachine;
    addrinfo wanted{.ai_flags = AI_NUMERICHOST, .ai_socktype = SOCK_STREAM}, *found = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) return {};
    std::string machine = IsPrivate(found->ai_addr) ? NumberOf(found->ai_addr) : std::string();
    freeaddrinfo(found);
    return machine;
}

} // namespace

TourReach TourReach::From(std::string_view server) {
    if (server.empty()) return OfDisk();
    TourReach reach;
    reach.origin = PrivateMachine(server);
    return reach;
}

// The names stand in files that other versions have written.
constexpr std::string_view programText = "program", internetText = "internet", otherDeviceText = "device";

std::string TourReach::Text() const {
    if (asker == Asker::Program) return std::string(programText);
    if (asker == Asker::OtherDevice) return std::string(otherDeviceText);
    return asker == Asker::Disk || !origin.empty() ? origin : std::string(internetText);
}

TourReach TourReach::FromText(std::string_view text) {
    if (text == programText) return OfProgram();
    if (text == otherDeviceText) return OfOtherDevice();
    return text == internetText ? TourReach() : From(text);
}

TourReach TourReach::AnsweredBy(std::string_view server) const {
    return asker == Asker::Disk || asker == Asker::OtherDevice ? From(server) : *this;
}

bool TourReach::Allows(const sockaddr* machine) const {
    if (asker == Asker::OtherDevice) return !IsThisMachine(machine);
    return !Limited() || !IsPrivate(machine) || NumberOf(machine) == origin;
}

bool TourReach::Allows(std::string_view server) const {
    if (!Limited()) return true;
    std::string machine = PrivateMachine(server);
    if (asker == Asker::OtherDevice) return !server.empty() && machine != thisMachine;
    return !server.empty() && (machine.empty() || machine == origin);
}

bool TourReach::IsOnInternet(std::string_view server) {
    if (!PrivateMachine(server).empty()) return false;
    addrinfo wanted{.ai_socktype = SOCK_STREAM}, *found = nullptr;
    if (getaddrinfo(PlainName(server).c_str(), nullptr, &wanted, &found) != 0) return true;
    bool isOnInternet = false;
    for (addrinfo* one = found; one && !isOnInternet; one = one->ai_next) isOnInternet = !IsPrivate(one->ai_addr);
    freeaddrinfo(found);
    return isOnInternet;
}

} // namespace lumora
