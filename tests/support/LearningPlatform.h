#pragma once

#include "engine/base/Json.h"
#include "support/WebServer.h"

#include <nlohmann/json.hpp>

#include <mutex>
#include <set>

namespace lumora {

/// A learning platform with one learner in one course, which has several activities. It refuses everything that the
/// cmi5 profile forbids, and records the reason.
class LearningPlatform {
public:
    LearningPlatform();
    std::string Address() const { return server.Address(""); }

    /// Sets the data for the next launch, such as "launchMode" and "masteryScore", and the learner's preferences.
    void SetLaunchData(Json data, Json learnerPreferences = {});
    /// The last code that was issued; empty before the first one.
    std::string Code() const;
    /// Simulates the learner who types the code into an activity.
    static constexpr const char* usualActivity = "https://school.example/light";
    void TypeCode(const std::string& activity = usualActivity);
    /// Makes all tokens so far invalid.
    void Revoke();
    enum class Line { Up, Down, LosesAnswers, Refuses };
    void SetLine(Line line);

    /// The statements that the platform has accepted, in order.
    std::vector<Json> Statements() const;
    /// The verbs of an activity's statements, separated by blanks.
    std::string Verbs(const std::string& activity = usualActivity) const;
    std::vector<std::string> Refusals() const;
    /// All codes and tokens, and the learner's name.
    std::vector<std::string> Secrets() const;

private:
    struct Session {
        Json launchData;
        std::string activity;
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
    std::string typedInto;
    Line line = Line::Up;
    WebServer server;
};

} // namespace lumora
