#pragma once

#include "engine/base/Event.h"
#include "engine/base/Json.h"
#include "engine/base/Pending.h"

#include <nlohmann/json.hpp>

#include <optional>
#include <string>
#include <vector>

namespace lumora {

/// The database of an edition: tables of rows, for users who are logged in. docs/servers.md describes the requests.
/// Passwords and logins are sent only over a safe connection. Main thread only.
class DatabaseClient {
public:
    /// The edition's own address, until the LoginManager sets another one. A login is valid only for the server that
    /// gave it.
    static const std::string& ServerAddress();
    static void SetServerAddress(std::string address);

    enum class LoginResult { Done, Refused, Unreachable };
    /// Logs in with the token that the last success has left on this device. Refused when there is none.
    static Pending<LoginResult> AutoLogin();
    static Pending<LoginResult> UserLogin(const std::string& name, const std::string& password);
    /// Logs in as the program itself, for viewers without an account.
    static Pending<LoginResult> ApplicationLogin();
    /// The login is forgotten on this device at once, whatever the server answers.
    static Pending<bool> Logout();
    static bool IsLoggedIn();
    /// Raised when the server no longer accepts the login. It has been forgotten on this device too.
    static inline Event<> onLoginExpired;

    struct Account {
        int userId = 0;
        std::string userName;
    };
    /// Empty while no user is logged in.
    static Account CurrentAccount();

    using Rows = std::vector<Json>;
    /// The rows whose fields have the values in `where`; without any values, all rows. None after a failure, which the
    /// log explains.
    static Pending<std::optional<Rows>> Find(std::string table, Json where = Json::object());
    static Pending<bool> Insert(std::string table, Json row);
    /// Changes fields, as `changes` says, in the rows that Find would return.
    static Pending<bool> Update(std::string table, Json where, Json changes);

    /// Returns to the state at the program's start; stored data stay. For tests.
    static void Reset();
};

} // namespace lumora
