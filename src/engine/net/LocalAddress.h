#pragma once

#include "engine/base/Pending.h"

#include <functional>
#include <string>
#include <vector>

namespace lumora {

/// The IPv4 address from which this machine speaks to others; empty without a way to them. Nothing is sent.
std::string OutgoingAddress();
/// The address from which this machine speaks to the given one, which may be that of everybody in a network.
std::string AddressTowards(const std::string& far);
/// This machine's address on its way to the internet, over IPv4 or else IPv6. It changes when the machine changes its
/// network.
std::string DefaultRoute();
/// The address that reaches everybody in the local network to which this address of the machine belongs;
/// "255.255.255.255" when it belongs to none.
std::string BroadcastAddress(const std::string& ownAddress);
/// The broadcast address of the network with this mask.
std::string BroadcastAddress(const std::string& address, const std::string& mask);
/// Calls `send` with the addresses that together reach everybody in all networks of this machine. `send` returns
/// whether the system has accepted the datagram.
void SendToEverybody(const std::function<bool(const std::string& address)>& send);
/// The IPv4 address behind a host's name; empty for none.
Pending<std::string> LookUpHost(std::string name);
/// Whether a web address names this machine itself. Any thread.
bool IsLoopback(std::string_view address);
/// Whether nobody on the way to a web address can read what goes there, or answer in its place. Any thread.
bool IsSafeAddress(std::string_view address);
/// The addresses of this machine's network devices, in the system's order.
std::vector<std::string> OwnAddresses();

} // namespace lumora
