#pragma once

#include "engine/base/Json.h"
#include "support/WebServer.h"

#include <nlohmann/json.hpp>

#include <chrono>
#include <map>
#include <mutex>

namespace lumora {

/// A server of an edition. It computes the signature of each request itself and refuses wrong ones. It can be slow,
/// give wrong answers, refuse everything, or have its clock set ahead.
class EditionServer {
public:
    using Clock = std::function<std::chrono::system_clock::time_point()>;
    /// `clock` is the server's time. By default it is that of the machine.
    explicit EditionServer(Clock clock = std::chrono::system_clock::now);

    std::string Address(std::string_view path = "") const { return server.Address(path); }
    static constexpr const char* key = "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f";
    /// The name under which the server knows the app.
    std::string slug = "our-app";

    /// Sets the answer of an endpoint such as "/config/app.php" to valid requests.
    void Answer(const std::string& endpoint, WebServer::Answer answer);
    void SetAhead(std::chrono::seconds time);
    /// Serves plain files, feeds and forms.
    WebServer& Plain() { return server; }

    /// The valid requests to an endpoint, in order.
    std::vector<Json> Taken(const std::string& endpoint) const;
    /// The reasons for which requests were refused.
    std::vector<std::string> Refusals() const;

private:
    WebServer::Answer Reply(const WebServer::Request& request);
    std::string FaultIn(const WebServer::Request& request) const;
    int64_t Now() const;

    Clock clock;
    mutable std::mutex mutex;
    std::chrono::seconds ahead{0};
    std::map<std::string, WebServer::Answer> answers;
    std::vector<std::pair<std::string, Json>> taken;
    std::vector<std::string> refusals;
    WebServer server;
};

} // namespace lumora
