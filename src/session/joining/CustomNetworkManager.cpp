/*
 * Passes the network's events on to StartNetwork and CustomAuthenticator, and clears what the
 * station remembers of devices that have left.
 */
#include "session/joining/CustomNetworkManager.h"

#include "session/PlayerScript.h"
#include "session/StartNetwork.h"
#include "session/UserLinks.h"
#include "session/joining/CustomAuthenticator.h"

namespace lumora {

// Does nothing while there is no StartNetwork, so the events may also come before it exists or
// after it has gone.
template <class F> static void TellNetwork(F tell) {
    if (auto* network = StartNetwork::Instance()) tell(*network);
}

void CustomNetworkManager::Awake() {
    if (!Claim(*this)) return;
    NetworkManager::Awake();
    AddKind(User, []() -> NetworkComponent& { return PlayerScript::Build(); });
}

void CustomNetworkManager::OnStartServer() {
    TellNetwork([](StartNetwork& network) { network.NetOnStartServer(); });
}

void CustomNetworkManager::OnStopServer() {
    // Both maps are static and would outlive the session: a later connection with the same number
    // would find the entries of an earlier one.
    CustomAuthenticator::connectionAuthInfo.clear();
    CustomAuthenticator::questions.clear();
    TellNetwork([](StartNetwork& network) { network.NetOnStopServer(); });
}

void CustomNetworkManager::OnServerDisconnect(Connection& connection) {
    // A connection may have no user yet; the cast then gives null, and only the authenticator's
    // entries are removed.
    if (auto* user = dynamic_cast<PlayerScript*>(connection.user.Get())) ReleaseLinks(*user);
    CustomAuthenticator::Forget(connection);
}

void CustomNetworkManager::OnClientAuthenticate() { CustomAuthenticator::The().OnClientAuthenticate(); }

void CustomNetworkManager::OnClientConnect() {
    TellNetwork([](StartNetwork& network) { network.NetOnClientConnect(); });
}

void CustomNetworkManager::OnClientDisconnect() {
    TellNetwork([](StartNetwork& network) { network.NetOnDisconnectedFromServer(); });
}

void CustomNetworkManager::OnStopClient() {
    TellNetwork([](StartNetwork& network) { network.NetOnStopClient(); });
}

} // namespace lumora
