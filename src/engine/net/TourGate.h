#pragma once

#include <string>

namespace lumora {

/// A proxy on this machine for libraries that open connections by themselves, also to where a server redirects them. It
/// connects them only with machines that the open tour may ask.
class TourGate {
public:
    /// The proxy's address, "http://127.0.0.1:PORT". The first call starts it; empty when it can't be had. Any thread.
    static std::string Address();
};

} // namespace lumora
