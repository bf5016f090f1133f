#pragma once

#include <string>
#include <vector>

namespace lumora {

/// The IPv4 address from which this machine speaks to others; empty without a way to them. Nothing is sent.
std::string OutgoingAddress();
/// Those of all its network devices, in the system's order.
std::vector<std::string> OwnAddresses();

} // namespace lumora
