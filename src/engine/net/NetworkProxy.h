#pragma once

#include <string>

namespace lumora {

/// The proxy through which this machine's network wants the web to be asked, as the variables http_proxy, https_proxy,
/// all_proxy and no_proxy name it. Any thread.
class NetworkProxy {
public:
    static bool Exists();
    /// The proxy for a server, as curl chooses and writes it; empty: the server is asked directly.
    static std::string For(const std::string& scheme, const std::string& host);
    /// The servers that are asked directly: the text of no_proxy.
    static const std::string& Exceptions();

    /// Takes no_proxy out of the environment: FFmpeg would go past the TourGate to the servers that stand there. This
    /// happens before the program begins; a test that sets the variable calls it again.
    static void TakeExceptions();
};

} // namespace lumora
