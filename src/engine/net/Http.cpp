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

using Failure = HttpResponse::Failure;

constexpr std::string_view FilePrefix = "file://";

std::function<void(HttpRequest&)> preparation;
std::atomic<bool> keptToThisMachine = false;

/// A folder's path as it was given, and with its symbolic links resolved.
struct ConfinedFolder {
    Path named, real;
};
std::mutex confinedMutex;
ConfinedFolder confined;

/// The address as curl takes it, or nothing. Blanks and letters beyond ASCII are written as %XX.
std::optional<std::string> CleanAddress(const std::string& address) {
    std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parts(curl_url(), curl_url_cleanup);
    char* clean = nullptr;
    if (curl_url_set(parts.get(), CURLUPART_URL, address.c_str(), CURLU_URLENCODE | CURLU_ALLOW_SPACE) != CURLUE_OK ||
        curl_url_get(parts.get(), CURLUPART_URL, &clean, 0) != CURLUE_OK)
        return {};
    std::string result = clean;
    curl_free(clean);
    return result;
}

/// What is wrong with a request, checked before it is sent; empty: nothing.
std::string FindFault(HttpRequest& request) {
    if (!StartsWithIgnoringCase(request.address, "http://") && !StartsWithIgnoringCase(request.address, "https://"))
        return "this address can't be fetched (neither a web address nor a file's)";
    auto address = CleanAddress(request.address);
    if (!address) return "this address can't be fetched (no valid web address)";
    request.address = *address;
    if (!Http::MayReach(request.address)) return "this app does not use the internet";
    // A line break in a header would begin another header.
    for (auto& [name, value] : request.headers)
        if ((name + value).find_first_of("\r\n") != std::string::npos) return "a header with a line break";
    return {};
}

bool LiesIn(const Path& path, const Path& folder) {
    return !folder.empty() &&
           std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

bool LeadsOut(const Path& file) {
    std::lock_guard lock(confinedMutex);
    std::error_code problem;
    return LiesIn(file.lexically_normal(), confined.named) &&
           !LiesIn(std::filesystem::canonical(file, problem), confined.real);
}

/// The existing path that matches this one in any letter case. From the first name without a match on, the path stays
/// as it is written.
Path InAnyCase(const Path& path) {
    Path found;
    std::error_code problem;
    for (const Path& name : path) {
        Path next = found / name;
        if (!std::filesystem::exists(next, problem))
            for (std::filesystem::directory_iterator entry(found, problem), end; entry != end; entry.increment(problem))
                if (EqualsIgnoringCase(entry->path().filename().string(), name.string())) next = entry->path();
        found = next;
    }
    return found;
}

/// Copies the file; false, with the reason, when it could not be read to its end.
bool Copy(const Path& from, FileWriter& to, HttpDelivery& delivery, std::stop_token stop) {
    std::error_code problem;
    auto all = int64_t(std::filesystem::file_size(from, problem));
    std::ifstream source(from, std::ios::binary);
    std::vector<char> part(1 << 20);
    int64_t done = 0;
    while (source && !stop.stop_requested()) {
        source.read(part.data(), std::streamsize(part.size()));
        done += source.gcount();
        if (!to.Write({part.data(), size_t(source.gcount())})) return true; // the writer keeps its own error
        if (delivery.WantsProgress()) delivery.Progress(done, all);
    }
    return done == all;
}

void FetchLocal(const HttpRequest& request, HttpDelivery delivery, std::stop_token stop) {
    HttpResponse response;
    std::unique_ptr<FileWriter> target;
    response.address = request.address;
    Path file = FindLocalFile(request.address);
    std::error_code problem;
    if (!std::filesystem::exists(file, problem)) {
        response.status = 404;
        response.error = "there is no such file";
    } else if (!std::filesystem::is_regular_file(file, problem)) {
        response.error = "it is no plain file";
    } else if (request.intoFile) {
        target = std::make_unique<FileWriter>(*request.intoFile);
        if (!Copy(file, *target, delivery, stop)) response.error = "the file could not be read to its end";
    } else if (request.method == "GET") {
        if (std::filesystem::file_size(file, problem) > request.largestBody)
            response.error = "it is too large";
        else if (auto content = ReadFile(file, &response.error))
            response.body = std::move(*content);
    }
    if (response.error.empty())
        response.status = 200;
    else
        response.failure = Failure::File;
    delivery.Finish(std::move(response), std::move(target));
}

} // namespace

Pending<HttpResponse> Http::Send(HttpRequest request) {
    Prepare(request);
    // The progress listener runs on the main thread and must be destroyed there too. It lives as long as somebody waits
    // for the answer.
    auto listener = std::make_shared<HttpDelivery::Listener>(std::exchange(request.onProgress, nullptr));

    if (request.address.starts_with(FilePrefix)) {
        auto job = std::make_shared<Pending<JobResult<bool>>>();
        auto [pending, giver] = Pending<HttpResponse>::Create([job, listener] {});
        *job = Workers::Run([request = std::move(request), delivery = HttpDelivery(giver, listener)](auto stop) {
            FetchLocal(request, delivery, stop);
            return true;
        });
        return pending;
    }
    if (auto fault = FindFault(request); !fault.empty()) {
        HttpResponse response;
        response.failure = Failure::Address;
        response.error = fault;
        response.address = WithoutCredentials(request.address);
        auto [pending, giver] = Pending<HttpResponse>::Create();
        HttpDelivery(giver, listener).Finish(std::move(response));
        return pending;
    }
    auto number = std::make_shared<uint64_t>();
    auto [pending, giver] = Pending<HttpResponse>::Create([number, listener] { HttpThread::Get().Abort(*number); });
    *number =
        HttpThread::Get().Start(std::make_unique<HttpTransfer>(std::move(request), HttpDelivery(giver, listener)));
    return pending;
}

Pending<HttpResponse> Http::Get(std::string address, double timeout) {
    HttpRequest request;
    request.address = std::move(address);
    request.timeout = timeout;
    return Send(std::move(request));
}

Pending<HttpResponse> Http::SendForProgram(HttpRequest request) {
    request.reach = TourReach();
    return Send(std::move(request));
}

Pending<HttpResponse> Http::GetForProgram(std::string address, double timeout) {
    return SendForProgram({.address = std::move(address), .timeout = timeout});
}

void Http::SetPreparation(std::function<void(HttpRequest&)> prepare) { preparation = std::move(prepare); }
void Http::Prepare(HttpRequest& request) {
    if (preparation) preparation(request);
}

void Http::KeepToThisMachine(bool on) { keptToThisMachine = on; }
bool Http::KeptToThisMachine() { return keptToThisMachine; }
bool Http::MayReach(std::string_view address) { return !keptToThisMachine || IsLoopback(address); }

void Http::Shutdown() { HttpThread::Get().Shutdown(); }

std::string_view HttpResponse::Header(std::string_view name) const {
    for (auto& [key, value] : headers)
        if (EqualsIgnoringCase(key, name)) return value;
    return {};
}

void ConfineLinks(const Path& folder) {
    std::error_code problem;
    ConfinedFolder next{(folder / ".").lexically_normal().parent_path(), std::filesystem::canonical(folder, problem)};
    std::lock_guard lock(confinedMutex);
    confined = std::move(next);
}

Path FindLocalFile(std::string_view address) {
    std::string written(address.substr(std::min(FilePrefix.size(), address.size()))), decoded = UnescapeUrl(written);
    // The system would take the path to end at a zero byte.
    if (decoded.find('\0') != decoded.npos) return {};
    std::error_code problem;
    auto exists = [&](const Path& path) { return std::filesystem::exists(path, problem); };
    Path found = exists(written) ? Path(written) : exists(decoded) ? Path(decoded) : InAnyCase(written);
    if (written != decoded && !exists(found)) found = InAnyCase(decoded);
    if (!exists(found) || !LeadsOut(found)) return found;
    Log::Error("[FindLocalFile] Refused, as this link leaves its folder: {}", found.string());
    return {};
}

std::string WithoutSecrets(std::string_view address) {
    std::string plain = WithoutCredentials(address);
    size_t query = plain.find('?');
    if (query == plain.npos || plain.find("://") > query) return plain;
    auto pairs = Split(std::string_view(plain).substr(query + 1), "&");
    for (auto& pair : pairs) pair = pair.substr(0, pair.find('=') + 1) + "...";
    return plain.substr(0, query + 1) + Join(pairs, "&");
}

std::string WithoutCredentials(std::string_view address) {
    size_t scheme = address.find("://");
    if (scheme == std::string_view::npos) return std::string(address);
    size_t start = scheme + 3;
    auto server = address.substr(start, address.find_first_of("/?#", start) - start);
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
