#include "engine/net/HttpTransfer.h"

#include "engine/base/Texts.h"
#include "engine/net/NetworkProxy.h"

#include <fmt/format.h>

#include <algorithm>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

namespace lumora {

namespace {

constexpr long MostRedirects = 20;
/// Texts shrink to about a tenth. An answer that unpacks to far more was made to fill the memory.
constexpr size_t MostExpansion = 100, FreeExpansion = 2 << 20;

bool HasHeader(const HttpRequest& request, std::string_view name) {
    return std::any_of(request.headers.begin(), request.headers.end(),
                       [&](auto& header) { return EqualsIgnoringCase(header.first, name); });
}

} // namespace

HttpTransfer::HttpTransfer(HttpRequest wanted, const std::string& url, HttpDelivery delivery)
    : request(std::move(wanted)), reach(request.address.Reach()), delivery(std::move(delivery)) {
    response.address = WithoutCredentials(url);
    if (request.intoFile) file = std::make_unique<FileWriter>(*request.intoFile);

    Set(CURLOPT_PRIVATE, this);
    Set(CURLOPT_ERRORBUFFER, details);
    Set(CURLOPT_URL, url.c_str());
    Set(CURLOPT_PROTOCOLS_STR, "http,https");
    Set(CURLOPT_ACCEPT_ENCODING, "");
    // Where a server speaks HTTP/2, all requests share its first connection.
    Set(CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_2TLS));
    Set(CURLOPT_PIPEWAIT, long(StartsWithIgnoringCase(url, "https:")));
    Set(CURLOPT_NOSIGNAL, 1L);
    // A name server that hangs must not hold up other transfers when this request ends.
    Set(CURLOPT_QUICK_EXIT, 1L);
    SetMethod();
    SetHeaders();
    SetLimits();
    WatchConnection();

    using Read = size_t (*)(char*, size_t, size_t, HttpTransfer*);
    Set<Read>(CURLOPT_HEADERFUNCTION, [](char* data, size_t size, size_t count, HttpTransfer* self) {
        self->ReadHeader({data, size * count});
        return size * count;
    });
    Set(CURLOPT_HEADERDATA, this);
    Set<Read>(CURLOPT_WRITEFUNCTION, [](char* data, size_t size, size_t count, HttpTransfer* self) {
        return self->ReadBody({data, size * count}) ? size * count : 0;
    });
    Set(CURLOPT_WRITEDATA, this);
    if (this->delivery.WantsProgress()) {
        using Report = int (*)(HttpTransfer*, curl_off_t, curl_off_t, curl_off_t, curl_off_t);
        Set<Report>(CURLOPT_XFERINFOFUNCTION,
                    [](HttpTransfer* self, curl_off_t all, curl_off_t bytes, curl_off_t, curl_off_t) {
                        if (bytes > 0 && !self->Refused()) self->delivery.Progress(bytes, all);
                        return 0;
                    });
        Set(CURLOPT_XFERINFODATA, this);
        Set(CURLOPT_NOPROGRESS, 0L);
    }
}

HttpTransfer::~HttpTransfer() {
    curl_easy_cleanup(other);
    curl_easy_cleanup(handle);
    curl_slist_free_all(headers);
}

void HttpTransfer::SetMethod() {
    if (request.method == "HEAD") {
        Set(CURLOPT_NOBODY, 1L);
    } else if (Uploads()) {
        Set(CURLOPT_POST, 1L);
        Set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.body.size()));
        Set(CURLOPT_POSTFIELDS, request.body.data());
    }
    if (request.method != "HEAD" && request.method != "GET") Set(CURLOPT_CUSTOMREQUEST, request.method.c_str());
    if (!Uploads()) Set(CURLOPT_FOLLOWLOCATION, 1L);
    Set(CURLOPT_MAXREDIRS, Http::KeptToThisMachine() ? 0L : MostRedirects);
    Set(CURLOPT_NOPROXY, NetworkProxy::Exceptions().c_str());
    if (Http::KeptToThisMachine()) Set(CURLOPT_PROXY, "");
}

void HttpTransfer::SetHeaders() {
    // The body leaves at once, without asking first whether it may.
    headers = curl_slist_append(headers, "Expect:");
    if (!request.body.empty() && !HasHeader(request, "Content-Type"))
        headers = curl_slist_append(headers, "Content-Type: application/octet-stream");
    for (auto& [name, value] : request.headers)
        headers = curl_slist_append(headers, (value.empty() ? name + ";" : name + ": " + value).c_str());
    Set(CURLOPT_HTTPHEADER, headers);
}

void HttpTransfer::SetLimits() {
    if (request.timeout > 0) {
        Set(CURLOPT_TIMEOUT_MS, std::max(1L, long(request.timeout * 1000)));
    } else {
        Set(CURLOPT_CONNECTTIMEOUT, patience.load());
        Set(CURLOPT_LOW_SPEED_TIME, patience.load());
        Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    }
}

void HttpTransfer::WatchConnection() {
    using Opened = int (*)(HttpTransfer*, curl_socket_t, curlsocktype);
    Set<Opened>(CURLOPT_SOCKOPTFUNCTION, [](HttpTransfer* self, curl_socket_t, curlsocktype) {
        if (!std::exchange(self->connecting, true)) self->askedForConnection = std::chrono::steady_clock::now();
        return CURL_SOCKOPT_OK;
    });
    Set(CURLOPT_SOCKOPTDATA, this);
    using Open = curl_socket_t (*)(HttpTransfer*, curlsocktype, curl_sockaddr*);
    Set<Open>(CURLOPT_OPENSOCKETFUNCTION,
              [](HttpTransfer* self, curlsocktype, curl_sockaddr* machine) { return self->Connect(*machine); });
    Set(CURLOPT_OPENSOCKETDATA, this);
    using Ready = int (*)(CURL*, char*, char*, int, int);
    Set<Ready>(CURLOPT_PREREQFUNCTION, [](CURL* connected, char* machine, char*, int, int) {
        HttpTransfer* self = nullptr;
        curl_easy_getinfo(connected, CURLINFO_PRIVATE, &self);
        return self->Carries(connected, machine) ? CURL_PREREQFUNC_OK : CURL_PREREQFUNC_ABORT;
    });
    Set(CURLOPT_PREREQDATA, handle);
}

/// The server that the network's proxy is asked for; empty when the server is asked directly. A redirect may change it.
std::string HttpTransfer::ServerBehindProxy(CURL* asking) {
    const char* address = nullptr;
    curl_easy_getinfo(asking, CURLINFO_EFFECTIVE_URL, &address);
    std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
    auto part = [&parts](CURLUPart wanted) {
        char* text = nullptr;
        curl_url_get(parts.get(), wanted, &text, 0);
        std::string result = text ? text : "";
        curl_free(text);
        return result;
    };
    if (!address || curl_url_set(parts.get(), CURLUPART_URL, address, 0) != CURLUE_OK) return {};
    std::string host = part(CURLUPART_HOST);
    if (host.starts_with('[')) host = host.substr(1, host.size() - 2);
    return NetworkProxy::For(part(CURLUPART_SCHEME), host).empty() ? std::string() : host;
}

/// Opens a socket for a machine that may be asked. The network's own proxy always may.
curl_socket_t HttpTransfer::Connect(const curl_sockaddr& machine) {
    std::string server = ServerBehindProxy(handle);
    bool allowed = server.empty() ? reach.Allows(&machine.addr) : reach.Allows(server);
    if (!allowed) return forbidden = true, CURL_SOCKET_BAD;
    int opened = socket(machine.family, machine.socktype | SOCK_CLOEXEC, machine.protocol);
    // When this machine changes its network, nothing tells that its open connections are dead. The system would keep
    // them for a quarter of an hour, and every request that shares one would wait in vain. So a connection ends when
    // the other end confirms nothing for this many milliseconds, and the request goes out again on a new one.
    constexpr unsigned longestSilence = 10'000;
    setsockopt(opened, IPPROTO_TCP, TCP_USER_TIMEOUT, &longestSilence, sizeof longestSilence);
    return opened;
}

/// Decides, just before a request leaves on a connection, whether it may. So the request leaves only once.
bool HttpTransfer::Carries(CURL* ready, const char* machine) {
    std::string server = ServerBehindProxy(ready);
    if (server.empty()) server = machine;
    // A connection that is still open from an earlier request was not opened for this one.
    if (!reach.Allows(server)) return forbidden = true, false;
    // No server on the internet redirects into its visitor's own network.
    reach = reach.AnsweredBy(server);
    if (!std::exchange(connected, true) && ready == other) std::swap(handle, other);
    if (ready != handle) return false;
    response.machine = server;
    return true;
}

double HttpTransfer::Connecting() const {
    curl_off_t made = 0;
    curl_easy_getinfo(handle, CURLINFO_CONNECT_TIME_T, &made);
    if (!connecting || connected || made > 0) return 0;
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - askedForConnection).count();
}

CURL* HttpTransfer::AskAgain() {
    other = curl_easy_duphandle(handle);
    curl_easy_setopt(other, CURLOPT_PREREQDATA, other);
    // With this option, the second handle would wait for the first connection.
    curl_easy_setopt(other, CURLOPT_PIPEWAIT, 0L);
    return other;
}

bool HttpTransfer::ServerCloses() const {
    long version = 0;
    curl_easy_getinfo(handle, CURLINFO_HTTP_VERSION, &version);
    std::string_view connection = response.Header("Connection");
    return version == CURL_HTTP_VERSION_1_0 ? !EqualsIgnoringCase(connection, "keep-alive")
                                            : EqualsIgnoringCase(connection, "close");
}

double HttpTransfer::TimeToAnswer() const {
    curl_off_t found = 0, answered = 0;
    curl_easy_getinfo(handle, CURLINFO_NAMELOOKUP_TIME_T, &found);
    curl_easy_getinfo(handle, CURLINFO_STARTTRANSFER_TIME_T, &answered);
    return double(answered - found) / 1e6;
}

void HttpTransfer::ReadHeader(std::string_view line) {
    answered = true;
    // Each answer on the way through redirects replaces the headers of the one before.
    if (line.starts_with("HTTP/")) response.headers.clear();
    size_t colon = line.find(':');
    if (colon != std::string_view::npos)
        response.headers.emplace_back(Trim(line.substr(0, colon)), Trim(line.substr(colon + 1)));
}

bool HttpTransfer::Refused() const {
    long status = 0;
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
    return status >= 400;
}

bool HttpTransfer::ReadBody(std::string_view part) {
    if (file && !Refused()) return file->Write(part);
    curl_off_t received = 0;
    curl_easy_getinfo(handle, CURLINFO_SIZE_DOWNLOAD_T, &received);
    size_t largest = std::min(request.largestBody, FreeExpansion + MostExpansion * size_t(received));
    if (response.body.size() + part.size() > largest) return false;
    response.body += part;
    return true;
}

bool HttpTransfer::Finish(CURL* finished, CURLcode result) {
    if (finished != handle) {
        if (connected) return false;
        std::swap(handle, other);
    }
    long status = 0;
    const char* address = nullptr;
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
    curl_easy_getinfo(handle, CURLINFO_EFFECTIVE_URL, &address);
    response.status = int(status);
    if (address) response.address = WithoutCredentials(address);
    Judge(result);
    delivery.Finish(std::move(response), std::move(file));
    return true;
}

void HttpTransfer::Judge(CURLcode result) {
    using enum Failure::Kind;
    std::string libraryWords = *details ? details : curl_easy_strerror(result);
    auto failureOf = [&]() -> Failure {
        if (result != CURLE_OK && forbidden) return {OwnNetwork};
        switch (result) {
        case CURLE_OK:
            // An upload that was redirected has not arrived.
            return {response.status >= (Uploads() ? 300 : 400) ? Refused : None, {}, response.status};
        case CURLE_TOO_MANY_REDIRECTS:
            return {Redirected, Http::KeptToThisMachine() ? "this app follows no redirect" : "without end"};
        case CURLE_OPERATION_TIMEDOUT: return {ServerSilent};
        case CURLE_PEER_FAILED_VERIFICATION:
        case CURLE_SSL_ISSUER_ERROR:
        case CURLE_SSL_INVALIDCERTSTATUS: return {ServerUnproved, libraryWords};
        case CURLE_URL_MALFORMAT:
        case CURLE_UNSUPPORTED_PROTOCOL: return {BadAddress, libraryWords};
        case CURLE_WRITE_ERROR: return file && file->Error() ? file->Error() : Failure{TooLarge};
        case CURLE_COULDNT_RESOLVE_HOST: return {ServerUnknown, libraryWords};
        case CURLE_COULDNT_CONNECT: return {ServerUnreachable, libraryWords};
        case CURLE_SSL_CONNECT_ERROR: return {ServerUnsafe, libraryWords};
        default: return {BrokenOff, libraryWords};
        }
    };
    response.error = failureOf();
    // What a server says with its refusal is kept.
    if (result != CURLE_OK) response.body.clear();
}

} // namespace lumora
