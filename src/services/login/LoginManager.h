#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "foundation/preferences/ServerSettings.h"
#include "services/login/DatabaseClient.h"

#include <string>

namespace lumora {

/// Logs users in to the edition's database, or the program itself for users without an account. The name and password
/// that were typed last are the preferences `loginUsername` and `loginPassword`; the password is kept with the
/// secrets.
class LoginManager : public Component, public Singleton<LoginManager> {
public:
    /// Only in an edition with `useLogin`. Call this before its listeners start.
    static void Build();
    void Awake() override;
    void Start() override;

    static inline bool loggedIn = false, userloggedIn = false, appLoggedIn = false;
    static bool IsLoggedIn() { return loggedIn || userloggedIn || appLoggedIn; }
    /// False when trying is useless. A server on this machine needs no internet.
    static bool CanReachServer();

    Event<> onUserLoggedIn, onAppLoggedIn, onLoggedOut;
    /// The reasons: "wronglogin"; "offline" without internet; "noserver" when the database does not answer; "expired",
    /// after onLoggedOut, when the database no longer accepts an earlier login.
    Event<const std::string&> onLoginFailed;

    /// Logs in with the stored token of the last success. Without one, it logs in as the program, unless a user was
    /// logged in: then the login has expired. When the server does not answer, the stored login is kept.
    void AutoLogin();
    /// Logs in with the stored name and password.
    void Login();
    void UserLogin(const std::string& username, const std::string& password);
    void ApplicationLogin();
    /// Logs out, and forgets the name and password too.
    void Logoff();

private:
    void OnSettingsParsed(const ServerSettings::Table& settings);
    static std::string AddressIn(const ServerSettings::Table& settings);
    Routine AutoLoginRoutine();

    using LoginResult = DatabaseClient::LoginResult;
    void Try(Pending<LoginResult> login, std::function<void(LoginResult)> then);
    void UserLoggedIn();
    void AppLoggedIn();
    void LoginFailed(LoginResult result);
    void LoginExpired();
    static void SetFlags(bool user, bool application);

    RoutineHandle pendingAutoLogin;
    /// The login that is under way; a newer one replaces it.
    Pending<LoginResult> loggingIn;
    Pending<bool> loggingOut;
};

} // namespace lumora
