/*
 * Answers an edition's database requests from tables in memory. The web server hands each request
 * to Reply, which checks the headers, handles logins and passes the other questions to Change.
 * Faults found on the way are thrown, and Reply turns them into a status and a recorded reason.
 * The methods for tests share this state with Reply under one mutex.
 */
#include "support/EditionDatabase.h"

namespace lumora {

namespace {

struct Refusal {
    int status;
    std::string reason;
};

// An empty condition fits every row; a field that the row lacks is a mismatch.
bool Fits(const Json& row, const Json& where) {
    for (auto& [field, value] : where.items())
        if (!row.contains(field) || row.at(field) != value) return false;
    return true;
}

} // namespace

EditionDatabase::EditionDatabase() {
    // The server is the last member, so it is destroyed first, while the state that Reply uses
    // still exists.
    server.Handle([this](const WebServer::Request& request) { return Reply(request); });
}

void EditionDatabase::AddUser(const std::string& name, const std::string& password, int id) {
    std::lock_guard lock(mutex);
    users.push_back({name, password, id});
}

void EditionDatabase::SetRows(const std::string& table, std::vector<Json> rows) {
    std::lock_guard lock(mutex);
    tables[table] = std::move(rows);
}

std::vector<Json> EditionDatabase::Rows(const std::string& table) const {
    std::lock_guard lock(mutex);
    auto found = tables.find(table);
    return found == tables.end() ? std::vector<Json>() : found->second;
}

void EditionDatabase::Disturb(const std::string& question, std::optional<WebServer::Answer> answer) {
    std::lock_guard lock(mutex);
    // emplace would keep an answer that is already there, so the old one must go first.
    disturbances.erase(question);
    if (answer) disturbances.emplace(question, std::move(*answer));
}

void EditionDatabase::EndLogins() {
    std::lock_guard lock(mutex);
    logins.clear();
}

std::vector<std::string> EditionDatabase::Refusals() const {
    std::lock_guard lock(mutex);
    return refusals;
}

WebServer::Answer EditionDatabase::Reply(const WebServer::Request& request) {
    // LogIn and Change rely on this lock and must not take it themselves, since the mutex is not
    // recursive.
    std::lock_guard lock(mutex);
    if (request.method != "POST") return {.status = 404};
    std::string question = request.target.substr(1);
    // This comes before the checks below, so a disturbed request changes nothing and is not
    // recorded as a refusal.
    if (auto other = disturbances.find(question); other != disturbances.end()) return other->second;
    try {
        if (request.Header("Content-Type") != "application/json") throw Refusal{400, "no JSON"};
        if (request.Header("X-App-Name").empty() || request.Header("X-App-Key") != key)
            throw Refusal{403, "an unknown app"};
        Json content = Json::parse(request.body);
        std::string authorization = request.Header("Authorization");
        if (question == "login") {
            if (!authorization.empty()) throw Refusal{400, "a login with a login"};
            if (content.empty()) return {LogIn({"visitors", "", 1}).dump()};
            for (User& user : users)
                if (content == Json{{"user", user.name}, {"password", user.password}}) return {LogIn(user).dump()};
            throw Refusal{401, "a wrong password"};
        }
        auto login = logins.find(authorization);
        if (login == logins.end()) throw Refusal{401, "nobody is logged in"};
        // The login that was used stays valid beside the one returned here.
        if (question == "resume") return {LogIn(login->second).dump()};
        if (question == "logout") {
            logins.erase(login);
            return {"{}"};
        }
        return {Change(question, content).dump()};
    } catch (const Refusal& refusal) {
        refusals.push_back(question + ": " + refusal.reason);
        return {.body = refusal.reason, .status = refusal.status};
    } catch (const Json::exception& fault) {
        refusals.push_back(question + ": " + fault.what());
        return {.status = 400};
    }
}

Json EditionDatabase::LogIn(const User& user) {
    std::string token = "token-" + std::to_string(logins.size()) + "-" + user.name;
    // The key includes "Bearer " so that the whole header can be looked up. If nobody is logged
    // in, ann gets token-0-ann.
    logins["Bearer " + token] = user;
    return {{"token", token}, {"user_id", user.id}, {"user_name", user.name}};
}

Json EditionDatabase::Change(const std::string& question, const Json& content) {
    // An unknown table is created empty, so a search in it finds nothing and is not refused.
    auto& rows = tables[content.at("table")];
    if (question == "insert") {
        rows.push_back(content.at("row"));
        // The id is the new number of rows and replaces one sent with the row: after two rows, the
        // next gets 3.
        rows.back()["id"] = rows.size();
        return Json::object();
    }
    Json found = Json::array();
    for (Json& row : rows) {
        if (!Fits(row, content.at("where"))) continue;
        if (question == "update") row.update(content.at("changes"));
        found.push_back(row);
    }
    if (question != "find" && question != "update") throw Refusal{404, "an unknown question"};
    return question == "find" ? Json{{"rows", found}} : Json::object();
}

} // namespace lumora
