#include "engine/net/TourReach.h"

#include "engine/base/Texts.h"

#include <arpa/inet.h>
#include <glib.h>
#include <netdb.h>
#include <netinet/in.h>

#include <algorithm>
#include <utility>

namespace lumora {

namespace {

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

bool IsPrivate(const sockaddr* machine) {
    if (machine->sa_family == AF_INET)
        return IsPrivate(ntohl(reinterpret_cast<const sockaddr_in*>(machine)->sin_addr.s_addr));
    return machine->sa_family != AF_INET6 || IsPrivate(reinterpret_cast<const sockaddr_in6*>(machine)->sin6_addr);
}

/// This machine under any of its own names: "localhost" leads to two of them.
bool IsThisMachine(const sockaddr* machine) {
    if (machine->sa_family == AF_INET)
        return ntohl(reinterpret_cast<const sockaddr_in*>(machine)->sin_addr.s_addr) >> 24 == 127;
    return machine->sa_family == AF_INET6 &&
           IN6_IS_ADDR_LOOPBACK(&reinterpret_cast<const sockaddr_in6*>(machine)->sin6_addr);
}

/// One text for each machine.
std::string NumberOf(const sockaddr* machine) {
    if (IsThisMachine(machine)) return "127.0.0.1";
    char text[NI_MAXHOST] = "";
    socklen_t size = machine->sa_family == AF_INET ? sizeof(sockaddr_in) : sizeof(sockaddr_in6);
    getnameinfo(machine, size, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
    return text;
}

/// The name as a resolver reads it: without escapes and brackets, and with digits and dots of other scripts as ours.
std::string PlainName(std::string_view server) {
    std::string name = UnescapeUrl(server);
    if (name.starts_with('[') && name.ends_with(']')) name = name.substr(1, name.size() - 2);
    if (char* plain = g_hostname_to_ascii(name.c_str())) {
        name = plain;
        g_free(plain);
    }
    while (name.ends_with('.')) name.pop_back();
    return LowerAscii(name);
}

/// The private machine that a server's name tells by itself, always in the same notation; empty for any other server.
std::string PrivateMachine(std::string_view server) {
    std::string name = PlainName(server);
    if (name == "localhost" || name.ends_with(".localhost")) return "127.0.0.1";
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
constexpr std::string_view programText = "program", internetText = "internet";

std::string TourReach::Text() const {
    if (asker == Asker::Program) return std::string(programText);
    return asker == Asker::Disk || !origin.empty() ? origin : std::string(internetText);
}

TourReach TourReach::FromText(std::string_view text) {
    if (text == programText) return OfProgram();
    return text == internetText ? TourReach() : From(text);
}

TourReach TourReach::AnsweredBy(std::string_view server) const { return asker == Asker::Disk ? From(server) : *this; }

bool TourReach::Allows(const sockaddr* machine) const {
    return !Limited() || !IsPrivate(machine) || NumberOf(machine) == origin;
}

bool TourReach::Allows(std::string_view server) const {
    if (!Limited()) return true;
    std::string machine = PrivateMachine(server);
    return !server.empty() && (machine.empty() || machine == origin);
}

} // namespace lumora
