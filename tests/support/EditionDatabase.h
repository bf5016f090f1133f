#pragma once

#include "engine/base/Json.h"
#include "support/WebServer.h"

#include <nlohmann/json.hpp>

#include <map>
#include <mutex>
#include <optional>

namespace lumora {

/// A database of an edition with its accounts. It refuses requests without a login, without the edition's key or in an
/// unknown form, and records the reasons.
class EditionDatabase {
public:
    EditionDatabase();

    std::string Address(std::string_view path = "") const { return server.Address(path); }
    static constexpr const char* key = "key-of-the-edition";

    void AddUser(const std::string& name, const std::string& password, int id);
    void SetRows(const std::string& table, std::vector<Json> rows);
    std::vector<Json> Rows(const std::string& table) const;
    /// Answers "login", "find" and the like with this instead. Empty: answers normally again.
    void Disturb(const std::string& question, std::optional<WebServer::Answer> answer);
    /// Makes all tokens invalid, as when they expire.
    void EndLogins();
    /// Serves pictures and packages.
    WebServer& Plain() { return server; }

    std::vector<std::string> Refusals() const;

private:
    struct User {
        std::string name, password;
        int id = 0;
    };
    WebServer::Answer Reply(const WebServer::Request& request);
    Json LogIn(const User& user);
    Json Change(const std::string& question, const Json& content);

    mutable std::mutex mutex;
    std::vector<User> users;
    std::map<std::string, User> logins;
    std::map<std::string, std::vector<Json>> tables;
    std::map<std::string, WebServer::Answer> disturbances;
    std::vector<std::string> refusals;
    WebServer server;
};

} // namespace lumora
