/*
 * Plays the signed endpoints of an edition's server. Reply lets FaultIn judge a request, then
 * either records the refusal with its reason or records the body and gives the answer that a test
 * has set for the target. Answers, records and the clock's offset are shared with the test under
 * one mutex.
 */
#include "support/EditionServer.h"

#include <fmt/format.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

namespace lumora {

namespace {

// In seconds and in both directions: a difference of 300 still passes, 301 does not.
constexpr int64_t patience = 300;

std::string Hex(const unsigned char* bytes, size_t count) {
    std::string text;
    for (size_t i = 0; i < count; i++) text += fmt::format("{:02x}", bytes[i]);
    return text;
}

std::string DigestOf(const std::string& text) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    EVP_Digest(text.data(), text.size(), digest, &length, EVP_sha256(), nullptr);
    return Hex(digest, length);
}

std::string SignatureOf(const std::string& text) {
    std::string keyBytes, digits = EditionServer::key;
    // The key is written in hexadecimal, but the signature needs the bytes: 64 digits become 32
    // bytes.
    for (size_t at = 0; at < digits.size(); at += 2) keyBytes += char(std::stoi(digits.substr(at, 2), nullptr, 16));
    unsigned char signature[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    HMAC(EVP_sha256(), keyBytes.data(), int(keyBytes.size()), reinterpret_cast<const unsigned char*>(text.data()),
         text.size(), signature, &length);
    return Hex(signature, length);
}

} // namespace

EditionServer::EditionServer(Clock clock) : clock(std::move(clock)) {
    server.Handle([this](const WebServer::Request& request) { return Reply(request); });
}

void EditionServer::Answer(const std::string& endpoint, WebServer::Answer answer) {
    std::lock_guard lock(mutex);
    answers[endpoint] = std::move(answer);
}

void EditionServer::SetAhead(std::chrono::seconds time) {
    std::lock_guard lock(mutex);
    ahead = time;
}

// Reads the offset without locking, so the caller must hold the mutex, as Reply does.
int64_t EditionServer::Now() const { return (clock() + ahead).time_since_epoch() / std::chrono::seconds(1); }

std::string EditionServer::FaultIn(const WebServer::Request& request) const {
    if (request.method != "POST") return "not a POST";
    if (request.Header("Content-Type") != "application/json") return "no JSON";
    if (request.Header("X-App-Name") != slug) return "an unknown app: " + request.Header("X-App-Name");
    std::string time = request.Header("X-Timestamp");
    if (time.empty() || time.find_first_not_of("0123456789") != time.npos) return "no time";
    // The signed text includes the time and the digest of the body, so a change to either makes
    // the signature wrong.
    std::string text = "v1|device|POST|" + request.target + "|" + time + "|" + DigestOf(request.body);
    if (request.Header("X-Signature") != SignatureOf(text)) return "a wrong signature";
    // The time is judged last, so "clock_skew" means that everything else was right.
    return std::abs(std::stoll(time) - Now()) > patience ? "clock_skew" : "";
}

WebServer::Answer EditionServer::Reply(const WebServer::Request& request) {
    std::lock_guard lock(mutex);
    // These two cases need no signature and leave no record. A GET for a .php target goes on and
    // is refused as "not a POST".
    if (request.method == "HEAD") return {};
    if (request.method == "GET" && !request.target.ends_with(".php")) return {.status = 404};
    if (std::string fault = FaultIn(request); !fault.empty()) {
        refusals.push_back(request.target + ": " + fault);
        return {.body = Json{{"error", "refused"}, {"reason", fault}, {"server_time", Now()}}.dump(), .status = 401};
    }
    // This precedes the search for an answer, so a valid request counts as taken even if it gets a
    // 404.
    taken.emplace_back(request.target, Json::parse(request.body));
    auto answer = answers.find(request.target);
    return answer == answers.end() ? WebServer::Answer{.status = 404} : answer->second;
}

std::vector<Json> EditionServer::Taken(const std::string& endpoint) const {
    std::lock_guard lock(mutex);
    std::vector<Json> bodies;
    for (auto& [target, body] : taken)
        if (target == endpoint) bodies.push_back(body);
    return bodies;
}

std::vector<std::string> EditionServer::Refusals() const {
    std::lock_guard lock(mutex);
    return refusals;
}

} // namespace lumora
