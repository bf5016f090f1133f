#pragma once

#include <string>
#include <utility>
#include <vector>

namespace lumora {

/// Where a sound or film comes from.
struct MediaSource {
    /// A web address, a `file://` address or an absolute path.
    std::string address;
    /// A basic "Authorization" header is sent to the address's own server alone.
    std::vector<std::pair<std::string, std::string>> headers;

    /// The source with the headers that every request of the program has. Main thread.
    MediaSource Prepared() const;
};

} // namespace lumora
