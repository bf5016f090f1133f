#pragma once

#include "engine/net/Http.h"

namespace lumora {

/// Signs requests to the edition's server. No other class uses the key.
class ApiSigning {
public:
    /// The text to sign: "v1|device|POST|/config/app.php|1767225600|" and the body's digest. `path` includes its query.
    static std::string BuildCanonical(std::string_view scope, std::string_view method, std::string_view path,
                                      int64_t timestamp, std::string_view body);

    /// A signed POST request. Send it within a moment, since the signature contains the time. Throws when the edition's
    /// key, its name or the address can't be used.
    static HttpRequest SignedPost(const std::string& address, std::string body);
    /// Whether the server has refused the signature only because of its time. If so, the server's clock is used from
    /// now on: sign again.
    static bool LearnClock(const HttpResponse& answer);
};

} // namespace lumora
