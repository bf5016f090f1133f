#pragma once

#include "engine/base/Json.h"
#include "support/WebServer.h"

#include <nlohmann/json.hpp>

#include <mutex>
#include <set>

namespace lumora {

/// A learning platform with one learner in one course. It refuses whatever the cmi5 profile forbids, and says why.
class LearningPlatform {
public:
    LearningPlatform();
    std::string Address() const { return server.Address(""); }

    /// What the next launch is told, beside its context: "launchMode", "masteryScore"; and the learner's preferences.
    void SetLaunchData(Json data, Json learnerPreferences = {});
    /// The one that was given out last; empty before the first.
    std::string Code() const;
    /// The learner types it.
    void TypeCode();
    /// All tokens so far are taken no more.
    void Revoke();
    enum class Line { Up, Down, LosesAnswers };
    void SetLine(Line line);

    /// What it has taken, in this order.
    std::vector<Json> Statements() const;
    /// Their verbs, with blanks between them.
    std::string Verbs() const;
    std::vector<std::string> Refusals() const;
    /// Codes, tokens and the learner's name.
    std::vector<std::string> Secrets() const;
    size_t RequestCount() const { return server.Requests().size(); }

private:
    struct Session {
        Json launchData;
        bool fetched = false, readLaunchData = false, revoked = false;
        std::set<std::string> verbs;
    };
    WebServer::Answer Reply(const WebServer::Request& request);
    WebServer::Answer Pair(const std::string& form);
    int Take(Session& session, const std::string& target, const Json& statement);
    void CheckOrder(const Session& session, const std::string& verb) const;

    mutable std::mutex mutex;
    Json launchData{{"launchMode", "Normal"}}, preferences;
    std::vector<Session> sessions;
    std::vector<Json> statements;
    std::vector<std::string> refusals;
    int codes = 0, typedCode = 0;
    Line line = Line::Up;
    WebServer server;
};

} // namespace lumora
