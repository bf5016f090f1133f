#pragma once

#include "engine/base/Failure.h"
#include "engine/net/Address.h"

#include <string>

namespace lumora {

/// A proxy on this machine for FFmpeg and the browser, which open connections by themselves, also to where a server
/// redirects them. It connects them only with machines that their asker may ask, and goes on through the network's own
/// proxy where there is one.
class TourGate {
public:
    /// The limits of who opens this address: no server on the internet leads a tour on the disk into the viewer's own
    /// network, and one in there may lead anywhere. It is looked up, which may take long: not for the main thread.
    static TourReach LimitsBehind(const Address& address);
    /// The proxy's address for an asker with these limits, "http://127.0.0.1:PORT". The first call starts it; empty
    /// when it can't be had. Any thread.
    static std::string AddressFor(const TourReach& reach);
    /// Why nobody was last connected with the server of this address; none when somebody was. Any thread.
    static Failure LastFailureWith(std::string_view address);
};

} // namespace lumora
