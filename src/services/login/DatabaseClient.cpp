/*
 * Sends questions to the database server as JSON and turns the answers into logins, rows or a
 * plain success. Each request goes through Ask, which checks the address, sends, and gives the
 * response to a reader function. TakeLogin is the reader for logins: it fills the session, whose
 * token later requests carry, and stores the token for AutoLogin. The session belongs to one
 * server, so a change of address ends it.
 */
#include "services/login/DatabaseClient.h"

#include "engine/base/Log.h"
#include "engine/base/SecretStore.h"
#include "engine/net/Http.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/ServiceSettings.h"
#include "services/server/ApiConfig.h"

#include <functional>
#include <memory>

namespace lumora {

namespace {

using LoginResult = DatabaseClient::LoginResult;

/// In seconds.
constexpr double databasePatience = 20;
/// The key for the last successful login: the server and its token.
constexpr const char* rememberedLogin = "DatabaseLogin";

// An empty token means that nobody is logged in. Token and account are replaced together, so that
// no account outlives its login.
struct Session {
    std::string token;
    DatabaseClient::Account account;
};
Session session;
// Takes the place of the edition's address while it has a value, even an empty one.
std::optional<std::string> otherServer;

/// The stored token; empty when it is for another server than the present one.
std::string RememberedToken() {
    auto kept = ParseJson(SecretStore::Get(rememberedLogin).value_or(""));
    std::string server, token;
    // The stored entry is not removed here, so it can be used again when the address changes back.
    if (!kept || !Fill(*kept, "server", server) || server != DatabaseClient::ServerAddress()) return {};
    Fill(*kept, "token", token);
    return token;
}

HttpRequest RequestFor(std::string_view question, const Json& content, const std::string& token) {
    HttpRequest request{.method = "POST", .body = WriteJson(content), .timeout = databasePatience};
    std::string server = DatabaseClient::ServerAddress();
    while (server.ends_with('/')) server.pop_back();
    // Slashes at the end are dropped first: a server ending in "/db//" and the question "find"
    // give "/db/find".
    request.address = Address::OfProgram(server.append("/").append(question));
    request.headers = {{"Content-Type", "application/json"}, {"X-App-Name", ApiConfig::AppSlug()}};
    if (auto& key = ServiceSettings::Get().databaseKey; !key.empty()) request.headers.emplace_back("X-App-Key", key);
    if (!token.empty()) request.headers.emplace_back("Authorization", "Bearer " + token);
    return request;
}

/// Called when a token has expired: it is forgotten, so that it is not sent again.
void TellExpired(const std::string& token) {
    // Only the present login can expire. A late 401 for a token that has since been replaced or
    // logged out must not end the newer login, and a request without a token had nothing to lose.
    if (token.empty() || token != session.token) return;
    session = {};
    SecretStore::Remove(rememberedLogin);
    DatabaseClient::onLoginExpired();
}

/// Asks the server, and returns what `read` makes of its answer. Fails when there is no server that may be asked.
template <class T> Pending<T> Ask(std::string_view question, const Json& content, const std::string& token,
                                  std::function<T(const HttpResponse&)> read) {
    if (!IsSafeAddress(DatabaseClient::ServerAddress())) {
        Log::Error("[DatabaseClient] No {}: the edition's databaseUrl must begin with https://", question);
        // Nothing is sent. The reader gets a response with an error, so callers see an ordinary
        // failure: Unreachable for a login, no rows for Find, false for a change.
        return Pending<T>::Of(read({.error = {Failure::Kind::BadAddress}}));
    }
    auto sending = std::make_shared<Pending<HttpResponse>>(Http::Send(RequestFor(question, content, token)));
    // The function given to Create does nothing, but its copy of `sending` shares ownership of the
    // request.
    auto [answer, giver] = Pending<T>::Create([sending] {});
    sending->Then(
        [giver = giver, read = std::move(read), question = std::string(question), token](const HttpResponse& response) {
            if (!response.Ok())
                Log::Info("[DatabaseClient] No {}: {}", question, response.error);
            else if (ServiceSettings::Get().logDatabase)
                Log::Info("[DatabaseClient] {}: {} bytes", question, response.body.size());
            // Read before the check for expiry: TakeLogin clears the session on a 401, so
            // TellExpired finds another token and a refused login does not raise onLoginExpired as
            // well. The answer is given last, when the session is up to date.
            T taken = read(response);
            if (response.status == 401) TellExpired(token);
            giver.Give(std::move(taken));
        });
    return std::move(answer);
}

/// Takes over a login. The server's address may have changed since the request: then it does not count.
LoginResult TakeLogin(const std::string& server, const HttpResponse& response) {
    // Leaves before touching the session, which may already hold a login at the new server.
    if (server != DatabaseClient::ServerAddress()) return LoginResult::Unreachable;
    // The former login ends whatever the answer is. The stored token goes only on 401 or 403, so
    // after a timeout AutoLogin can still use it.
    session = {};
    if (response.status == 401 || response.status == 403) {
        SecretStore::Remove(rememberedLogin);
        return LoginResult::Refused;
    }
    if (!response.Ok()) return LoginResult::Unreachable;
    // Filled apart from the session, so that an answer without a token leaves no half login
    // behind. The user's id and name may be missing.
    Session begun;
    auto content = ParseJson(response.body);
    if (!content || !content->is_object() || !Fill(*content, "token", begun.token) || begun.token.empty()) {
        Log::Error("[DatabaseClient] The answer to a login has no token");
        return LoginResult::Unreachable;
    }
    Fill(*content, "user_id", begun.account.userId);
    Fill(*content, "user_name", begun.account.userName);
    session = std::move(begun);
    Json kept{{"server", server}, {"token", session.token}};
    SecretStore::Set(rememberedLogin, WriteJson(kept));
    return LoginResult::Done;
}

Pending<LoginResult> LogIn(std::string_view question, const Json& content, const std::string& token = {}) {
    // The address is copied into the reader now, so TakeLogin can compare it with the one in force
    // when the answer comes.
    return Ask<LoginResult>(question, content, token, std::bind_front(TakeLogin, DatabaseClient::ServerAddress()));
}

std::optional<DatabaseClient::Rows> TakeRows(const HttpResponse& response) {
    if (!response.Ok()) return {};
    auto content = ParseJson(response.body);
    const Json* rows = content && content->is_object() ? FindMember(*content, "rows") : nullptr;
    // An empty array is a success with no rows, unlike the empty optional of a failure.
    if (rows && rows->is_array()) return DatabaseClient::Rows(rows->begin(), rows->end());
    Log::Error("[DatabaseClient] An answer has no rows");
    return {};
}

Pending<bool> Change(std::string_view question, const Json& content) {
    return Ask<bool>(question, content, session.token, [](const HttpResponse& response) { return response.Ok(); });
}

} // namespace

const std::string& DatabaseClient::ServerAddress() {
    return otherServer ? *otherServer : ServiceSettings::Get().databaseUrl;
}

void DatabaseClient::SetServerAddress(std::string address) {
    // Setting the same address again keeps the login.
    if (address == ServerAddress()) return;
    session = {};
    otherServer = std::move(address);
}

Pending<LoginResult> DatabaseClient::AutoLogin() {
    std::string token = RememberedToken();
    if (token.empty()) return Pending<LoginResult>::Of(LoginResult::Refused);
    return LogIn("resume", Json::object(), token);
}

Pending<LoginResult> DatabaseClient::UserLogin(const std::string& name, const std::string& password) {
    return LogIn("login", {{"user", name}, {"password", password}});
}

Pending<LoginResult> DatabaseClient::ApplicationLogin() { return LogIn("login", Json::object()); }

Pending<bool> DatabaseClient::Logout() {
    // The request must be made before the session is cleared, since Change takes the token from
    // it. Without a login there is nothing to ask, and the result is true.
    auto answer = IsLoggedIn() ? Change("logout", Json::object()) : Pending<bool>::Of(true);
    session = {};
    SecretStore::Remove(rememberedLogin);
    return answer;
}

bool DatabaseClient::IsLoggedIn() { return !session.token.empty(); }

DatabaseClient::Account DatabaseClient::CurrentAccount() { return session.account; }

Pending<std::optional<DatabaseClient::Rows>> DatabaseClient::Find(std::string table, Json where) {
    return Ask<std::optional<Rows>>("find", {{"table", std::move(table)}, {"where", std::move(where)}}, session.token,
                                    TakeRows);
}

Pending<bool> DatabaseClient::Insert(std::string table, Json row) {
    return Change("insert", {{"table", std::move(table)}, {"row", std::move(row)}});
}

Pending<bool> DatabaseClient::Update(std::string table, Json where, Json changes) {
    return Change("update",
                  {{"table", std::move(table)}, {"where", std::move(where)}, {"changes", std::move(changes)}});
}

void DatabaseClient::Reset() {
    session = {};
    otherServer.reset();
}

} // namespace lumora
