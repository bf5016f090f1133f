/*
 * Plays the server side of cmi5 from memory. The constructor's handler passes each request to
 * Reply under the mutex, unless the line is down or refuses. A session begins when the client asks
 * for a code, the test calls TypeCode, and the client checks the code in Pair; then the client
 * must fetch its token, read the launch data and send its statements. Take runs the checks, which
 * throw at the first broken rule, and the handler turns that into a 403 and an entry in the
 * refusals. Sessions keep their own verbs, but share the list of accepted statements.
 */
#include "support/LearningPlatform.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"

#include <fmt/format.h>

namespace lumora {

namespace {

const std::string profile = "https://w3id.org/xapi/cmi5/context/",
                  registration = "5c3f0d0e-7a41-4d0b-9a57-1f2e3d4c5b6a";
const Json learner{{"objectType", "Agent"},
                   {"account", {{"homePage", "https://school.example"}, {"name", "ann-7731"}}}};

// Pads to two digits: 3 gives KX7Q03. Secrets repeats the fixed beginnings of codes and tokens, so
// change them together.
std::string CodeOf(int number) { return fmt::format("KX7Q{:02}", number); }
// The number is the session's index. Sessions are never removed, so Reply can find the session
// again by its token.
std::string TokenOf(size_t session) { return fmt::format("dG9rZW4t{}", session); }
std::string VerbOf(const Json& statement) {
    return Split(statement.at("verb").at("id").get<std::string>(), "/").back();
}

void Require(bool holds, const char* rule) {
    if (!holds) throw std::runtime_error(rule);
}

// The entry must consist of the id alone and occur exactly once; a doubled one counts as absent.
bool HasCategory(const Json& statement, const std::string& name) {
    Json categories = statement.at("context").at("contextActivities").value("category", Json::array());
    return std::ranges::count(categories, Json{{"id", profile + "categories/" + name}}) == 1;
}

// `given` is the session's template, with what Pair added to it. The statement may contain more,
// but nothing from the template may be missing, changed or doubled. A missing key makes at()
// throw, which also ends as a refusal.
void CheckContext(const Json& statement, const Json& given) {
    const Json& context = statement.at("context");
    Require(statement.at("actor") == learner && context.at("registration") == registration, "another learner");
    for (auto& [key, value] : given.at("extensions").items())
        Require(context.at("extensions").at(key) == value, "session");
    for (auto& [kind, list] : given.at("contextActivities").items())
        for (const Json& entry : list)
            Require(std::ranges::count(context.at("contextActivities").at(kind), entry) == 1, "the template is lost");
}

void CheckVerdict(const Json& statement, bool passed, const Json& masteryScore) {
    const Json& result = statement.at("result");
    Require(result.at("success") == passed && !result.contains("completion"), "success must agree with the verb");
    if (!result.contains("score")) return;
    const Json& score = result.at("score");
    // Json also orders values that aren't numbers, so the comparisons below would not notice a
    // text. at() also proves that the keys exist, which [] needs on a constant object.
    for (auto* part : {"raw", "min", "max"}) Require(score.at(part).is_number(), "scores are numbers");
    Require(score["min"] <= score["raw"] && score["raw"] <= score["max"] && score["min"] < score["max"], "score range");
    if (masteryScore.is_null()) return;
    // Holds in both directions: with a mastery score of 0.8, a scaled score of 0.8 must be passed
    // and 0.79 must be failed.
    Require((score.at("scaled") >= masteryScore) == passed, "the mastery score decides");
    Require(statement["context"]["extensions"].at(profile + "extensions/masteryscore") == masteryScore, "masteryscore");
}

// The slashes matter: "light/question/3" belongs to the activity "light", but "lighthouse"
// doesn't.
bool IsAbout(const Json& statement, const std::string& activity) {
    std::string object = statement.at("object").at("id");
    return object == activity || object.starts_with(activity + "/question/");
}

void CheckResult(const Json& statement, const std::string& verb, const std::string& activity,
                 const Json& masteryScore) {
    // Seconds are required, with at most two decimals: PT12S and PT1H5M3.25S match, PT5M doesn't.
    static const Pattern duration(R"(^PT(\d+H)?(\d+M)?\d+(\.\d\d?)?S$)");
    Json result = statement.value("result", Json::object());
    bool defined = verb != "answered", isVerdict = verb == "passed" || verb == "failed";
    Require(HasCategory(statement, "cmi5") == defined, "the category cmi5 marks the profile's own verbs");
    Require(HasCategory(statement, "moveon") == (isVerdict || verb == "completed"), "the category moveon");
    // Only "answered" is about a question below the activity; the other verbs must name the
    // activity itself.
    Require(IsAbout(statement, activity) && (statement["object"]["id"] == activity) == defined, "the object");
    Require(verb == "initialized" || duration.Matches(result.value("duration", "")), "a duration is missing");
    if (isVerdict) return CheckVerdict(statement, verb == "passed", masteryScore);
    if (!defined) return;
    Require(!result.contains("score") && !result.contains("success"), "only verdicts have a score or success");
    // A missing completion reads as null, so it must be true for "completed" and absent for the
    // other verbs.
    Require(result.value("completion", Json()) == (verb == "completed" ? Json(true) : Json()), "completion");
}

} // namespace

// The handler uses the members through `this`. The server is declared last, so it is destroyed
// before the state that the handler needs.
LearningPlatform::LearningPlatform() {
    server.Handle([this](const WebServer::Request& request) -> WebServer::Answer {
        std::lock_guard lock(mutex);
        if (line == Line::Down) return {.cut = true};
        if (line == Line::Refuses) return {.status = 403};
        try {
            WebServer::Answer answer = Reply(request);
            // The request has already taken effect here, only its answer is lost. A client that
            // sends the statement again gets the 409 from Take.
            return line == Line::LosesAnswers ? WebServer::Answer{.cut = true} : answer;
        } catch (const std::exception& error) {
            refusals.push_back(fmt::format("{}: {} {}", error.what(), request.target, request.body));
            return {.status = 403};
        }
    });
}

WebServer::Answer LearningPlatform::Reply(const WebServer::Request& request) {
    std::string target = UnescapeUrl(request.target);
    if (target == "/local/cmi5_pairing/api.php" && request.method == "POST") return Pair(request.body);
    if (target == "/fetch") {
        // The method is tested first, so a GET doesn't use up the only fetch. The token belongs to
        // the newest session.
        Require(request.method == "POST" && !std::exchange(sessions.back().fetched, true), "one POST fetches a token");
        return {WriteJson({{"auth-token", TokenOf(sessions.size() - 1)}})};
    }
    // Without a matching token the number ends at sessions.size(), and at() throws, which becomes
    // a refusal.
    size_t number = 0;
    while (number < sessions.size() && request.Header("Authorization") != "Basic " + TokenOf(number)) number++;
    Session& session = sessions.at(number);
    if (session.revoked) return {.status = 401};
    Require(request.Header("X-Experience-API-Version") == "1.0.3", "the version is missing");

    // The addresses are compared as text, so the client must write the agent exactly as WriteJson
    // does.
    std::string agent = "agent=" + WriteJson(learner);
    if (target == fmt::format("/lrs/activities/state?activityId={}&{}&registration={}&stateId=LMS.LaunchData",
                              session.activity, agent, registration)) {
        session.readLaunchData = true;
        return {WriteJson(session.launchData)};
    }
    if (target == "/lrs/agents/profile?" + agent + "&profileId=cmi5LearnerPreferences")
        return {WriteJson(preferences), preferences.is_null() ? 404 : 200};
    Require(request.method == "PUT" && request.Header("Content-Type") == "application/json", "unknown request");
    return {.status = Take(session, target, Json::parse(request.body))};
}

WebServer::Answer LearningPlatform::Pair(const std::string& form) {
    if (form == "action=request_code") return {WriteJson({{"code", CodeOf(++codes)}})};
    if (form != "action=check_code&code=" + CodeOf(typedCode)) return {R"({"status": "pending"})"};
    // A typed code opens one session; checking it again gives "pending".
    typedCode = 0;
    // The session gets its own copy, so a later SetLaunchData affects only later launches.
    Json& data = sessions.emplace_back(Session{launchData, typedInto}).launchData;
    // The size already includes the new session: the first has the session id "1", but the token
    // number 0. CheckContext expects these three additions in each statement.
    data["contextTemplate"]["extensions"][profile + "extensions/sessionid"] = std::to_string(sessions.size());
    data["contextTemplate"]["contextActivities"]["grouping"].push_back({{"id", typedInto + "/published"}});
    data["contextTemplate"]["contextActivities"]["category"].push_back({{"id", "https://school.example/own"}});
    return {WriteJson({{"endpoint", server.Address("/lrs")},
                       {"fetch", server.Address("/fetch")},
                       {"actor", learner},
                       {"registration", registration},
                       {"activityId", typedInto}})};
}

// Looks at two ranges: the session's own verbs, and the activity's statements from all sessions.
// After a "failed" in session 1, session 2 may still pass; after a "passed", neither verdict is
// accepted again.
void LearningPlatform::CheckOrder(const Session& session, const std::string& verb) const {
    auto inCourse = [&](const char* known) {
        return std::ranges::any_of(statements,
                                   [&](auto& one) { return VerbOf(one) == known && IsAbout(one, session.activity); });
    };
    Require(session.readLaunchData, "the launch data come first");
    Require(session.verbs.empty() == (verb == "initialized"), "initialized comes first, once");
    Require(!session.verbs.contains("terminated"), "nothing follows terminated");
    Require(session.launchData["launchMode"] == "Normal" || verb == "initialized" || verb == "terminated",
            "launch mode");
    Require(verb != "completed" || !inCourse("completed"), "a course is completed once");
    if (verb == "passed" || verb == "failed")
        Require(!inCourse("passed") && !session.verbs.contains("failed"), "one verdict a session, none after passed");
}

int LearningPlatform::Take(Session& session, const std::string& target, const Json& statement) {
    static const Pattern uuid(R"(^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$)"),
        utc(R"(^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$)");
    std::string id = statement.at("id"), verb = VerbOf(statement), time = statement.at("timestamp");
    Require(uuid.Matches(id) && target == "/lrs/statements?statementId=" + id, "the statement's id");
    // This comes before the other checks, because a repeated statement would fail the time check
    // against itself.
    for (const Json& known : statements)
        if (known["id"] == id) {
            Require(known == statement, "a statement may not change");
            return 409;
        }
    // The fixed UTC format makes the order of the texts the order of the times. Equal times are
    // refused; other activities don't count.
    auto isEarlier = [&](auto& one) { return !IsAbout(one, session.activity) || one["timestamp"] < time; };
    Require(utc.Matches(time) && std::ranges::all_of(statements, isEarlier), "times go forward");
    CheckContext(statement, session.launchData["contextTemplate"]);
    CheckOrder(session, verb);
    CheckResult(statement, verb, session.activity, session.launchData.value("masteryScore", Json()));
    // Nothing is stored before all checks have passed, so a refused statement leaves no trace in
    // the order of verbs.
    session.verbs.insert(verb);
    statements.push_back(statement);
    return 204;
}

// Merges only the top level: setting "masteryScore" keeps "launchMode", but a new
// "contextTemplate" replaces the whole old one. The preferences are replaced each time, and null
// makes Reply answer 404.
void LearningPlatform::SetLaunchData(Json data, Json learnerPreferences) {
    std::lock_guard lock(mutex);
    launchData.update(data);
    preferences = std::move(learnerPreferences);
}

std::string LearningPlatform::Code() const {
    std::lock_guard lock(mutex);
    return codes > 0 ? CodeOf(codes) : "";
}

// Types the newest code, so call it after the client has requested one.
void LearningPlatform::TypeCode(const std::string& activity) {
    std::lock_guard lock(mutex);
    typedInto = activity;
    typedCode = codes;
}

// Sessions that are paired later work again.
void LearningPlatform::Revoke() {
    std::lock_guard lock(mutex);
    for (Session& session : sessions) session.revoked = true;
}

void LearningPlatform::SetLine(Line wanted) {
    std::lock_guard lock(mutex);
    line = wanted;
}

std::vector<Json> LearningPlatform::Statements() const {
    std::lock_guard lock(mutex);
    return statements;
}

// Takes no lock itself: Statements locks the mutex, which can't be locked twice by one thread.
std::string LearningPlatform::Verbs(const std::string& activity) const {
    std::vector<std::string> verbs;
    for (const Json& statement : Statements())
        if (IsAbout(statement, activity)) verbs.push_back(VerbOf(statement));
    return Join(verbs, " ");
}

std::vector<std::string> LearningPlatform::Refusals() const {
    std::lock_guard lock(mutex);
    return refusals;
}

std::vector<std::string> LearningPlatform::Secrets() const { return {"KX7Q", "dG9rZW4t", "ann-7731"}; }

} // namespace lumora
