#pragma once

#include "engine/net/Address.h"

#include <string>
#include <utility>
#include <vector>

namespace lumora {

/// Where a sound or film comes from.
struct MediaSource {
    /// Its asker's limits hold for every file that a playlist names, too.
    Address address;
    /// A basic "Authorization" header is sent to the address's own server alone.
    std::vector<std::pair<std::string, std::string>> headers;

    /// The source with the headers that every request of the program has. Main thread.
    MediaSource Prepared() const;
};

} // namespace lumora
