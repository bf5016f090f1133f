/*
 * Answers requests for web addresses and for files on the disk through the same pending response.
 * Send lets the preparation change the request, then copies or reads a disk file on a worker, or
 * checks a web address and hands it to the HTTP thread. Faults found before sending also arrive as
 * a response, so callers have one path for failures. The functions at the end remove logins and
 * query values from addresses before they are shown or logged.
 */
#include "engine/net/Http.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/net/HttpThread.h"
#include "engine/net/LocalAddress.h"

#include <fmt/format.h>

#include <algorithm>
#include <fstream>
#include <mutex>

namespace lumora {

namespace {

// Runs at the start of Send, before the address is looked at, so it may still change every part of
// the request.
std::function<void(HttpRequest&)> preparation;
std::atomic<bool> keptToThisMachine = false;

/// The address as curl takes it, or nothing. Blanks and letters beyond ASCII are written as %XX.
std::optional<std::string> CleanAddress(const std::string& address) {
    // The handle is freed on each way out. If curl can't create one, curl_url_set reports an error
    // for the null handle, and the result is empty.
    std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
    char* clean = nullptr;
    if (curl_url_set(parts.get(), CURLUPART_URL, address.c_str(), CURLU_URLENCODE | CURLU_ALLOW_SPACE) != CURLUE_OK ||
        curl_url_get(parts.get(), CURLUPART_URL, &clean, 0) != CURLUE_OK)
        return {};
    std::string result = clean;
    curl_free(clean);
    return result;
}

/// What is wrong with a request, checked before it is sent. `url` becomes the address as curl takes it.
Failure FindFault(const HttpRequest& request, std::string& url) {
    using enum Failure::Kind;
    if (!request.address.OnWeb()) return {BadAddress, "neither a web address nor a file's"};
    auto clean = CleanAddress(request.address.Text());
    if (!clean) return {BadAddress, "no valid web address"};
    url = *clean;
    // Asked about the cleaned address, so the decision is made on the same text that curl gets.
    if (!Http::MayReach(url)) return {InternetOff};
    // A line break in a header would begin another header.
    for (auto& [name, value] : request.headers)
        if ((name + value).find_first_of("\r\n") != std::string::npos)
            return {BadAddress, "a header with a line break"};
    // An empty Failure means that nothing is wrong; Send tests it as a condition.
    return {};
}

/// Copies the file; false, with the reason, when it could not be read to its end.
bool Copy(const Path& from, FileWriter& to, HttpDelivery& delivery, std::stop_token stop) {
    std::error_code problem;
    // If the size can't be read, this becomes -1. No count of bytes equals that, so the copy ends
    // as failed.
    auto all = int64_t(std::filesystem::file_size(from, problem));
    std::ifstream source(from, std::ios::binary);
    std::vector<char> part(1 << 20);
    int64_t done = 0;
    while (source && !stop.stop_requested()) {
        // The last read usually falls short and ends the loop, but its bytes still count: 2.5 MiB
        // arrive as 1, 1 and 0.5. A file of exactly 1 MiB takes a second, empty read.
        source.read(part.data(), std::streamsize(part.size()));
        done += source.gcount();
        if (!to.Write({part.data(), size_t(source.gcount())})) return true; // the writer keeps its own error
        if (delivery.WantsProgress()) delivery.Progress(done, all);
    }
    // Also false after a stop halfway, or when the file has grown or shrunk meanwhile.
    return done == all;
}

Failure ReadLocal(const HttpRequest& request, const Path& file, std::string& body) {
    using enum Failure::Kind;
    std::error_code problem;
    auto about = std::filesystem::status(file, problem);
    // An empty path is what Address::File gives for a refused link; it is reported as if the file
    // did not exist.
    if (problem || file.empty()) return Failure::OfSystem(file.empty() ? ENOENT : problem.value());
    // Keeps out folders, and also pipes and devices, where reading might wait forever or never
    // end.
    if (!is_regular_file(about)) return {UnknownKind, "it is no plain file"};
    // From here on only the content matters, so other methods are done once the file is known to
    // be there.
    if (request.method != "GET") return {};
    // Tested before reading, so that a huge file never gets into memory.
    if (std::filesystem::file_size(file, problem) > request.largestBody) return {TooLarge};
    Failure failure;
    if (auto content = ReadFile(file, &failure)) body = std::move(*content);
    return failure;
}

void FetchLocal(const HttpRequest& request, HttpDelivery delivery, std::stop_token stop) {
    HttpResponse response;
    response.address = request.address.Text();
    Path file = request.address.File();
    std::unique_ptr<FileWriter> target;
    HttpRequest asked = request;
    // As "HEAD", ReadLocal makes its checks but loads nothing. The content then goes to the target
    // in parts, and largestBody does not limit it.
    if (request.intoFile) asked.method = "HEAD";
    response.error = ReadLocal(asked, file, response.body);
    if (request.intoFile && response.Ok()) {
        // Created only after the checks, so a missing source does not touch the target.
        target = std::make_unique<FileWriter>(*request.intoFile);
        if (!Copy(file, *target, delivery, stop))
            response.error = {Failure::Kind::NotAllowed, "it could not be read to its end"};
    }
    // Gives files the status a server would send: 200, 404 for a missing one, and 0 for other
    // failures, where error holds the reason.
    response.status = response.Ok() ? 200 : response.error.IsMissing() ? 404 : 0;
    delivery.Finish(std::move(response), std::move(target));
}

} // namespace

Pending<HttpResponse> Http::Send(HttpRequest request) {
    Prepare(request);
    // The progress listener runs on the main thread and must be destroyed there too. It lives as long as somebody waits
    // for the answer.
    auto listener = std::make_shared<HttpDelivery::Listener>(std::exchange(request.onProgress, nullptr));

    if (request.address.OnDisk()) {
        // The job is made empty, because the callback below must hold it before Workers::Run has
        // returned the real one.
        auto job = std::make_shared<Pending<JobResult<bool>>>();
        // The callback has nothing to do when called. It exists for its captures, which keep the
        // job and the listener alive as long as the pending answer holds it.
        auto [pending, giver] = Pending<HttpResponse>::Create([job, listener] {});
        *job = Workers::Run([request = std::move(request), delivery = HttpDelivery(giver, listener)](auto stop) {
            FetchLocal(request, delivery, stop);
            return true;
        });
        return pending;
    }
    std::string url;
    if (Failure fault = FindFault(request, url)) {
        // The address goes back to the caller and perhaps into messages, so it loses its login
        // here.
        HttpResponse response{.error = fault, .address = WithoutCredentials(request.address.Text())};
        auto [pending, giver] = Pending<HttpResponse>::Create();
        HttpDelivery(giver, listener).Finish(std::move(response));
        return pending;
    }
    // Shared for the same reason as the job above: the callback is created first, and the number
    // is known only when Start returns.
    auto number = std::make_shared<uint64_t>();
    auto [pending, giver] = Pending<HttpResponse>::Create([number, listener] { HttpThread::Get().Abort(*number); });
    *number =
        HttpThread::Get().Start(std::make_unique<HttpTransfer>(std::move(request), url, HttpDelivery(giver, listener)));
    return pending;
}

Pending<HttpResponse> Http::Get(Address address, double timeout) {
    return Send({.address = std::move(address), .timeout = timeout});
}

void Http::SetPreparation(std::function<void(HttpRequest&)> prepare) { preparation = std::move(prepare); }
void Http::Prepare(HttpRequest& request) {
    if (preparation) preparation(request);
}

void Http::KeepToThisMachine(bool on) { keptToThisMachine = on; }
bool Http::KeptToThisMachine() { return keptToThisMachine; }
// Files on the disk never get this far in Send, so they stay readable when the internet is off.
bool Http::MayReach(std::string_view address) { return !keptToThisMachine || IsLoopback(address); }

void Http::Shutdown() { HttpThread::Get().Shutdown(); }

// Returns the first match, and the same empty text for a missing header as for an empty one. The
// view points into this response and must not outlive it.
std::string_view HttpResponse::Header(std::string_view name) const {
    for (auto& [key, value] : headers)
        if (EqualsIgnoringCase(key, name)) return value;
    return {};
}

std::string WithoutSecrets(std::string_view address) {
    std::string plain = WithoutCredentials(address);
    size_t query = plain.find('?');
    // Without "://", or with it only behind the "?", the text is not taken for an address with a
    // query and keeps its values.
    if (query == plain.npos || plain.find("://") > query) return plain;
    auto pairs = Split(std::string_view(plain).substr(query + 1), "&");
    // Without "=", npos + 1 is 0 and the whole pair goes: "?key=1&abc" becomes "?key=...&...". A
    // fragment behind the last value disappears with it.
    for (auto& pair : pairs) pair = pair.substr(0, pair.find('=') + 1) + "...";
    return plain.substr(0, query + 1) + Join(pairs, "&");
}

std::string WithoutCredentials(std::string_view address) {
    size_t scheme = address.find("://");
    if (scheme == std::string_view::npos) return std::string(address);
    size_t start = scheme + 3;
    auto server = address.substr(start, address.find_first_of("/?#", start) - start);
    // The last "@" counts, as a password may contain one itself.
    size_t end = server.rfind('@');
    if (end == std::string_view::npos) {
        // In "user:pa/ss@server" the "/" does not end the server's part: the password goes on behind it.
        size_t colon = server.rfind(':');
        bool hasPort =
            colon == std::string_view::npos || server.ends_with(']') || ReadInteger(server.substr(colon + 1));
        end = hasPort ? std::string_view::npos : address.substr(start).rfind('@');
    }
    if (end == std::string_view::npos) return std::string(address);
    return std::string(address.substr(0, start)) + std::string(address.substr(start + end + 1));
}

} // namespace lumora
