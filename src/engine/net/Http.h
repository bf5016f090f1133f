#pragma once

#include "engine/base/Failure.h"
#include "engine/base/Files.h"
#include "engine/base/Pending.h"
#include "engine/net/Address.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lumora {

struct HttpRequest {
    /// Its asker's limits hold for the request and for every redirect.
    Address address;
    std::string method = "GET";
    std::string body;
    std::vector<std::pair<std::string, std::string>> headers;
    /// Seconds for the whole request; 0: no limit but that of a connection that has gone silent (30 s).
    double timeout = 0;
    /// Bytes that may come into memory; more is a failure.
    size_t largestBody = 48 << 20;
    /// Puts the body into this file instead of into memory; a failed download leaves no file.
    std::optional<Path> intoFile;
    /// Bytes so far and in all (0: unknown), on the main thread, at most once a frame.
    std::function<void(int64_t, int64_t)> onProgress;
};

struct HttpResponse {
    Failure error;
    /// 0 when no answer came; a file gives 200, or 404 when it is missing.
    int status = 0;
    /// The answer's body. With `intoFile`, only that of a failed request.
    std::string body;
    std::vector<std::pair<std::string, std::string>> headers;
    /// The address that answered in the end, after all redirects, without user and password.
    std::string address;
    /// The numeric address of the machine that answered, or the server's name where only the network's proxy knows the
    /// machine; empty for a file.
    std::string machine;

    bool Ok() const { return !error; }
    /// The header with this name in any letter case; empty when it is missing.
    std::string_view Header(std::string_view name) const;
};

/// Fetches web addresses and `file://` ones, which must be plain files. A status of 400 and above is a failure.
/// Certificates are always checked. An upload follows no redirect: a redirect is a failure with its status. Many
/// requests run at once, on a thread of their own. Dropping the Pending aborts the request, and leaves no file.
class Http {
public:
    static Pending<HttpResponse> Send(HttpRequest request);
    static Pending<HttpResponse> Get(Address address, double timeout = 0);

    /// Sets a function that changes every request before it is sent: it adds the program's name and an edition's
    /// headers.
    static void SetPreparation(std::function<void(HttpRequest&)> prepare);
    /// Applies that function to a request that is not sent through this class.
    static void Prepare(HttpRequest& request);
    /// On: only this machine's own servers are asked, and their redirects to others are refused. Any thread may ask.
    static void KeepToThisMachine(bool on);
    static bool KeptToThisMachine();
    /// Whether KeepToThisMachine allows this address: for code that fetches without this class.
    static bool MayReach(std::string_view address);
    /// Ends the thread and all requests that are under way, whose answers never come. The next request starts the
    /// thread again.
    static void Shutdown();
};

/// The address without "user:password@".
std::string WithoutCredentials(std::string_view address);
/// The address without credentials and without the values of its query, which may be tokens: for logs, reports and
/// messages.
std::string WithoutSecrets(std::string_view address);

} // namespace lumora
