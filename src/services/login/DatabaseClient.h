#pragma once

#include "engine/base/Event.h"
#include "engine/base/Json.h"
#include "engine/base/Pending.h"

#include <nlohmann/json.hpp>

#include <optional>
#include <string>
#include <vector>

namespace lumora {

/// The database of an edition: tables of rows, for whoever is logged in. docs/servers.md tells what is sent. Passwords
/// and logins go only to a server that nobody on the way can listen to. Main thread only.
class DatabaseClient {
public:
    /// The edition's own, until the LoginManager names another one. A login holds only for the server that gave it.
    static const std::string& ServerAddress();
    static void SetServerAddress(std::string address);

    enum class LoginResult { Done, Refused, Unreachable };
    /// With what the last success has left on this device. Refused when there is nothing.
    static Pending<LoginResult> AutoLogin();
    static Pending<LoginResult> UserLogin(const std::string& name, const std::string& password);
    /// Of the program itself, for viewers without an account.
    static Pending<LoginResult> ApplicationLogin();
    /// The login is forgotten here at once, whatever the server answers.
    static Pending<bool> Logout();
    static bool IsLoggedIn();
    /// The server no longer knows the login, which was forgotten here too.
    static inline Event<> onLoginExpired;

    struct Account {
        int userId = 0;
        std::string userName;
    };
    /// Empty while nobody is logged in.
    static Account CurrentAccount();

    using Rows = std::vector<Json>;
    /// The rows whose fields have the values of `where`; all without any. None: it failed, and the log says why.
    static Pending<std::optional<Rows>> Find(std::string table, Json where = Json::object());
    static Pending<bool> Insert(std::string table, Json row);
    /// Changes the fields of `changes` in the rows that Find would give.
    static Pending<bool> Update(std::string table, Json where, Json changes);

    /// As at the start of the program; what is kept stays. For tests.
    static void Reset();
};

} // namespace lumora
