#pragma once

#include "engine/base/Files.h"
#include "engine/base/Pending.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lumora {

struct HttpRequest {
    std::string address;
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
    enum class Failure { None, Address, Connection, Timeout, Certificate, Status, File };
    Failure failure = Failure::None;
    /// 0 when no answer came; a file gives 200, or 404 when it is missing.
    int status = 0;
    /// With `intoFile` only what came with a failure.
    std::string body;
    std::vector<std::pair<std::string, std::string>> headers;
    /// The reason alone, for the log; `address` may stand beside it.
    std::string error;
    /// The one that answered in the end, without user and password.
    std::string address;

    bool Ok() const { return failure == Failure::None; }
    /// In any letter case; empty when missing.
    std::string_view Header(std::string_view name) const;
};

/// Fetches web addresses and `file://` ones, which must be plain files. A status of 400 and above is a
/// failure. Certificates are always checked. Uploads follow no redirect: one is a failure with its status. Many at
/// once, on a thread of its own; dropping the Pending aborts, and leaves no file.
class Http {
public:
    static Pending<HttpResponse> Send(HttpRequest request);
    static Pending<HttpResponse> Get(std::string address, double timeout = 0);

    /// Changes every request before it leaves: the program's name, an edition's headers.
    static void SetPreparation(std::function<void(HttpRequest&)> prepare);
    /// Does that to a request which leaves on another way.
    static void Prepare(HttpRequest& request);
    /// On: only this machine's own servers are asked, and they can't send a request on. Any thread may ask.
    static void KeepToThisMachine(bool on);
    static bool KeptToThisMachine();
    /// For whoever fetches a web address on another way.
    static bool MayReach(std::string_view address);
    /// Ends the thread and all that is under way, whose answers never come. The next request starts it again.
    static void Shutdown();
};

/// The file behind a `file://` address: the path as written, else percent-decoded, else in other letter case, as tours
/// are made on systems that ignore it. Any thread.
Path FindLocalFile(std::string_view address);
/// What lies in this folder is somebody else's, such as the open tour: from now on a link in it that leads out of it
/// names no file. Empty: none.
void ConfineLinks(const Path& folder);

/// The address without "user:password@".
std::string WithoutCredentials(std::string_view address);
/// Also without the values of its query, which may be tokens: for logs, reports and messages.
std::string WithoutSecrets(std::string_view address);

} // namespace lumora
