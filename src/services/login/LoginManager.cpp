/*
 * Decides which login the program uses and tells listeners how it went. Logins of all kinds pass
 * through Try, which holds the pending answer and hands the result to the functions that set the
 * flags, the preferences and the events. An automatic login first waits for consent and, with some
 * editions, for the server's settings. When those settings name another database, OnSettingsParsed
 * changes the address and renews an existing login.
 */
#include "services/login/LoginManager.h"

#include "content/InternetManager.h"
#include "engine/base/Log.h"
#include "engine/net/LocalAddress.h"
#include "engine/scene/Object.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/ServiceSettings.h"
#include "foundation/preferences/Consent.h"
#include "services/server/ApiConfig.h"
#include "services/server/ConnectOrvex.h"

namespace lumora {

namespace {

/// How many seconds the edition's server has to name another database.
constexpr double redirectionPatience = 5;

/// Store which kind of login this device remembers, so that the next start knows it.
void KeepKind(bool fromUser) { preferences.loginFromUser.Set(fromUser); }
void KeepSuccess(bool ofUser) { preferences.lastUserLoginSucces.Set(ofUser); }

} // namespace

void LoginManager::Build() {
    if (Customization::Get().appSettings.useLogin) Object::Create("LoginManager").Add<LoginManager>();
}

void LoginManager::Awake() {
    // An instance without the claim registers nothing, so expiry is not handled twice.
    if (!Claim(*this)) return;
    loggedIn = userloggedIn = appLoggedIn = false;
    DatabaseClient::SetServerAddress(AddressIn(ServerSettings::Settings));
    DatabaseClient::onLoginExpired.Add(*this, [this] { LoginExpired(); });
}

void LoginManager::Start() {
    ServerSettings::onSettingsParsed.Add(*this, [this](auto& settings) { OnSettingsParsed(settings); });
}

bool LoginManager::CanReachServer() {
    // A server on this device can be reached without the internet.
    return InternetManager::internetAccessible || IsLoopback(DatabaseClient::ServerAddress());
}

/// The address in the table; without one, the edition's own.
std::string LoginManager::AddressIn(const ServerSettings::Table& settings) {
    const std::string* address = settings.Find("LoginServerUrl");
    return address && !address->empty() ? *address : ServiceSettings::Get().databaseUrl;
}

void LoginManager::OnSettingsParsed(const ServerSettings::Table& settings) {
    std::string address = AddressIn(settings);
    // Leaving the client alone keeps the login when settings arrive again with the same address.
    if (address == DatabaseClient::ServerAddress()) return;
    Log::Info("[LoginManager OnSettingsParsed] Changing login server to: {}", WithoutSecrets(address));
    DatabaseClient::SetServerAddress(address);
    // The client has dropped its session by now, but loggedIn is this class's own flag and still
    // tells whether there was a login to renew.
    if (loggedIn) AutoLogin();
}

void LoginManager::AutoLogin() {
    // While one automatic login waits, further calls add nothing.
    if (!pendingAutoLogin.Running()) pendingAutoLogin = StartRoutine(AutoLoginRoutine());
}

Routine LoginManager::AutoLoginRoutine() {
    // The edition's server, which may name another database, isn't asked earlier either.
    if (Consent::IsMissing()) co_await Until([] { return !Consent::IsMissing(); });
    bool olderServer = !ApiConfig::IsV2Enabled() && !Customization::Get().appSettings.serverUrl.empty();
    if (olderServer) {
        // Goes on after 5 seconds at the latest. If another address arrives after a login,
        // OnSettingsParsed logs in again there.
        co_await Until([] { return ConnectOrvex::clientDataLoaded; }, redirectionPatience);
        if (!ConnectOrvex::clientDataLoaded)
            Log::Info("[LoginManager AutoLoginRoutine] No server response within 5s, logging in with current address");
    }
    // Try stops pendingAutoLogin, which can be this very routine, so no step should follow this
    // call. The callback needs only `this`.
    Try(DatabaseClient::AutoLogin(), [this](LoginResult result) {
        if (result == LoginResult::Done) return preferences.loginFromUser.Get() ? UserLoggedIn() : AppLoggedIn();
        // When the server can't be reached, no other login is tried: it would replace the stored one.
        if (result == LoginResult::Unreachable) return LoginFailed(result);
        // A viewer must not become a guest without a word.
        if (preferences.loginFromUser.Get()) return LoginExpired();
        // Reached only after a refusal on a device that last had no user login, for instance at
        // the first start, when no token is stored.
        Log::Info("[LoginManager AutoLogin] AutoLogin failed, performing Application login");
        ApplicationLogin();
    });
}

void LoginManager::Login() { UserLogin(preferences.loginUsername.Get(), preferences.loginPassword.Get()); }

void LoginManager::UserLogin(const std::string& username, const std::string& password) {
    Log::Info("[LoginManager Login] Starting login at {}", WithoutSecrets(DatabaseClient::ServerAddress()));
    Try(DatabaseClient::UserLogin(username, password),
        [this](LoginResult result) { result == LoginResult::Done ? UserLoggedIn() : LoginFailed(result); });
}

void LoginManager::ApplicationLogin() {
    Log::Info("[LoginManager ApplicationLogin] Starting application login");
    Try(DatabaseClient::ApplicationLogin(),
        [this](LoginResult result) { result == LoginResult::Done ? AppLoggedIn() : LoginFailed(result); });
}

void LoginManager::Try(Pending<LoginResult> login, std::function<void(LoginResult)> then) {
    // Each attempt counts as failed until UserLoggedIn says otherwise; an application login leaves
    // it so.
    KeepSuccess(false);
    // An automatic login that still waits would replace this one.
    pendingAutoLogin.Stop();
    // There is room for one login, so a new attempt takes the place of the former.
    loggingIn = std::move(login);
    loggingIn.Then([then = std::move(then)](LoginResult result) { then(result); });
}

void LoginManager::UserLoggedIn() {
    // Flags and preferences are set before the event, so that listeners read the new state.
    SetFlags(true, false);
    KeepKind(true);
    KeepSuccess(true);
    onUserLoggedIn();
}

void LoginManager::AppLoggedIn() {
    SetFlags(false, true);
    KeepKind(false);
    onAppLoggedIn();
}

void LoginManager::LoginFailed(LoginResult result) {
    bool refused = result == LoginResult::Refused;
    // Without internet the reason is "offline", but for a database on this device it is
    // "noserver", since the network is not to blame.
    std::string reason = refused ? "wronglogin" : CanReachServer() ? "noserver" : "offline";
    Log::Info("[LoginManager Login] Login failed: {}", reason);
    SetFlags(false, false);
    onLoginFailed(reason);
}

// Called when the client reports an expired token and when an automatic login of a user is
// refused. The remembered kind stays "user", so the next automatic login ends here too and not in
// an application login.
void LoginManager::LoginExpired() {
    Log::Info("[LoginManager] The login has expired");
    SetFlags(false, false);
    onLoggedOut();
    onLoginFailed("expired");
}

void LoginManager::Logoff() {
    // Pending logins are dropped first, so that none of them undoes the logout.
    loggingIn = {};
    pendingAutoLogin.Stop();
    loggingOut = DatabaseClient::Logout();
    SetFlags(false, false);
    // With the token gone and the kind reset, the next AutoLogin turns to the application login.
    KeepKind(false);
    KeepSuccess(false);
    // Login() reads these two, so they must not keep the former user's entries.
    for (auto* each : {&preferences.loginUsername, &preferences.loginPassword}) each->Set("");
    onLoggedOut();
}

void LoginManager::SetFlags(bool user, bool application) {
    loggedIn = user || application;
    userloggedIn = user;
    appLoggedIn = application;
}

} // namespace lumora
