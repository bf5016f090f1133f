#pragma once

#include "engine/net/Http.h"

namespace lumora {

/// Signs what is sent to the edition's server: the one place that touches its key.
class ApiSigning {
public:
    /// What is signed: "v1|device|POST|/config/app.php|1767225600|" and the body's digest. `path` has its query.
    static std::string BuildCanonical(std::string_view scope, std::string_view method, std::string_view path,
                                      int64_t timestamp, std::string_view body);

    /// A POST that leaves within a moment: the signature holds the time. Throws when the edition's key, its name or the
    /// address can't be used.
    static HttpRequest SignedPost(const std::string& address, std::string body);
    /// Whether the server has refused the signature for its time alone. From now on its clock counts: sign again.
    static bool LearnClock(const HttpResponse& answer);
};

} // namespace lumora
