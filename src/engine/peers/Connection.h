#pragma once

#include "engine/base/Ref.h"
#include "engine/peers/NetworkComponent.h"

#include <string>

namespace lumora {

/// The server's view of one device.
struct Connection : Referable {
    /// 0 for the server's own user. No other number is given twice.
    int id = 0;
    std::string address;
    /// Whether the device has joined. Before that nothing is sent to it, and only the messages with which it asks to
    /// join are read.
    bool authenticated = false;
    /// The device's user; null until the device has joined.
    Ref<NetworkComponent> user;
    double since = 0;

    bool IsHost() const { return id == 0; }
};

} // namespace lumora
