#pragma once

#include "engine/base/Json.h"
#include "support/WebServer.h"

#include <nlohmann/json.hpp>

#include <chrono>
#include <map>
#include <mutex>

namespace lumora {

/// The server of an edition, which takes nothing that is not signed as it must be: it works out each signature by
/// itself. It can be slow, wrong, refusing, and ahead in time.
class EditionServer {
public:
    using Clock = std::function<std::chrono::system_clock::time_point()>;
    /// Its time, that of the machine unless a test moves its own.
    explicit EditionServer(Clock clock = std::chrono::system_clock::now);

    std::string Address(std::string_view path = "") const { return server.Address(path); }
    static constexpr const char* key = "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f";
    /// As the server knows the app.
    std::string slug = "our-app";

    /// What an endpoint such as "/config/app.php" answers to a request that it takes.
    void Answer(const std::string& endpoint, WebServer::Answer answer);
    void SetAhead(std::chrono::seconds time);
    /// Plain files, feeds and forms.
    WebServer& Plain() { return server; }

    /// What it has taken from an endpoint, in this order.
    std::vector<Json> Taken(const std::string& endpoint) const;
    /// Why it has refused others.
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
