#pragma once

#include "engine/base/Ref.h"
#include "engine/peers/NetworkComponent.h"

#include <string>

namespace lumora {

/// The server's view of one device.
struct Connection : Referable {
    /// 0: the server's own user. No other number is ever given twice.
    int id = 0;
    std::string address;
    /// Until then nothing is sent to it, and of what it sends only the messages that ask to join are read.
    bool authenticated = false;
    /// Of that device; null until it has joined.
    Ref<NetworkComponent> user;
    double since = 0;

    bool IsHost() const { return id == 0; }
};

} // namespace lumora
