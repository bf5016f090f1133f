#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "foundation/preferences/ServerSettings.h"
#include "services/login/DatabaseClient.h"

#include <string>

namespace lumora {

/// Logs viewers in to the edition's database, or the program itself where they have no account. The name and password
/// that were typed last are the preferences "sLoginUsername" and "sLoginPassword"; the latter lies with the secrets.
class LoginManager : public Component, public Singleton<LoginManager> {
public:
    /// Only in an edition with `useLogin`. Before whoever listens to it starts.
    static void Build();
    void Awake() override;
    void Start() override;

    static inline bool loggedIn = false, userloggedIn = false, appLoggedIn = false;
    static bool IsLoggedIn() { return loggedIn || userloggedIn || appLoggedIn; }
    /// False when trying is useless. A server on this machine needs no internet.
    static bool CanReachServer();

    Event<> onUserLoggedIn, onAppLoggedIn, onLoggedOut;
    /// "wronglogin"; "offline" without internet; "noserver" when the database does not answer; "expired", after
    /// onLoggedOut, when it no longer knows a login that had succeeded.
    Event<const std::string&> onLoginFailed;

    /// With what the last success has left on this device, else that of the program. A server that does not answer
    /// costs no login.
    void AutoLogin();
    /// With the stored name and password.
    void Login();
    void UserLogin(const std::string& username, const std::string& password);
    void ApplicationLogin();
    /// Forgets the name and password too.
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
    /// The login under way; a newer one takes its place.
    Pending<LoginResult> loggingIn;
    Pending<bool> loggingOut;
};

} // namespace lumora
