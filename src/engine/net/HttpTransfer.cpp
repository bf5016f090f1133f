#include "engine/net/HttpTransfer.h"

#include "engine/base/Texts.h"

#include <fmt/format.h>

#include <algorithm>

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

HttpTransfer::HttpTransfer(HttpRequest wanted, HttpDelivery delivery)
    : request(std::move(wanted)), delivery(std::move(delivery)) {
    response.address = WithoutCredentials(request.address);
    if (request.intoFile) file = std::make_unique<FileWriter>(*request.intoFile);

    Set(CURLOPT_PRIVATE, this);
    Set(CURLOPT_ERRORBUFFER, details);
    Set(CURLOPT_URL, request.address.c_str());
    Set(CURLOPT_PROTOCOLS_STR, "http,https");
    Set(CURLOPT_ACCEPT_ENCODING, "");
    // Where a server speaks HTTP/2, all requests share its first connection.
    Set(CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_2TLS));
    Set(CURLOPT_PIPEWAIT, long(StartsWithIgnoringCase(request.address, "https:")));
    Set(CURLOPT_NOSIGNAL, 1L);
    // A name server that hangs must not hold up other transfers when this request ends.
    Set(CURLOPT_QUICK_EXIT, 1L);
    SetMethod();
    SetHeaders();
    SetLimits();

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

void HttpTransfer::ReadHeader(std::string_view line) {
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

void HttpTransfer::Finish(CURLcode result) {
    long status = 0;
    const char* address = nullptr;
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
    curl_easy_getinfo(handle, CURLINFO_EFFECTIVE_URL, &address);
    response.status = int(status);
    if (address) response.address = WithoutCredentials(address);
    Judge(result);
    delivery.Finish(std::move(response), std::move(file));
}

void HttpTransfer::Judge(CURLcode result) {
    using enum HttpResponse::Failure;
    switch (result) {
    case CURLE_OK:
        // An upload that was redirected has not arrived.
        if (response.status >= (Uploads() ? 300 : 400))
            Fail(Status, fmt::format("the server answers with status {}", response.status));
        return;
    case CURLE_TOO_MANY_REDIRECTS:
        Fail(Status, Http::KeptToThisMachine() ? "this app follows no redirect" : "the server redirects without end");
        break;
    case CURLE_OPERATION_TIMEDOUT: Fail(Timeout, "the server did not answer in time"); break;
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_ISSUER_ERROR:
    case CURLE_SSL_INVALIDCERTSTATUS: Fail(Certificate, details); break;
    case CURLE_URL_MALFORMAT:
    case CURLE_UNSUPPORTED_PROTOCOL: Fail(Address, details); break;
    case CURLE_WRITE_ERROR:
        if (file && !file->Error().empty())
            Fail(File, file->Error());
        else
            Fail(File, "the answer is too large");
        break;
    default: Fail(Connection, *details ? details : curl_easy_strerror(result));
    }
    response.body.clear();
}

void HttpTransfer::Fail(HttpResponse::Failure failure, std::string reason) {
    response.failure = failure;
    response.error = std::move(reason);
}

} // namespace lumora
