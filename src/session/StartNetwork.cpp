#include "session/StartNetwork.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/NetworkTools.h"
#include "library/TourPackageManager.h"
#include "session/RemoteControl.h"
#include "session/joining/CustomNetworkManager.h"
#include "state/skin/SkinVariables.h"

namespace lumora {

namespace {

constexpr double usualReconnectTime = 3, timeAfterRefusal = 10, timeAfterStart = 4;
/// A limit, since any device in the network can pretend to be a station.
constexpr size_t mostStations = 100;
constexpr std::string_view scheme = "kcp://";

CustomNetworkManager& Manager() { return CustomNetworkManager::The(); }
CustomNetworkDiscovery& Discovery() { return CustomNetworkDiscovery::The(); }

void TellSkin(bool connected) {
    SkinVariables::SetVariableValue("lumo_is_connected", VariableOperation::Set, connected ? "true" : "false", true);
}

} // namespace

void StartNetwork::Awake() {
    if (!Claim(*this)) return;
    // The address that an earlier run has found may belong to another device now.
    preferences.automaticServerUrl.Set("");
    LanguageParameters::Provide("SERVERADDRESS", [self = Ref(this)] { return self ? self->serverAddress : ""; });
    SkinVariables::SetLive("lumo_is_connected",
                           [self = Ref(this)] { return self && self->clientIsConnected ? "True" : "False"; });
    // A new tour's variables have their first values, and only changes are sent to the skin: so this is set again.
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) { TellSkin(clientIsConnected); });
    CustomNetworkDiscovery::OnRemoteFound.Add(*this, [this](auto& response) { OnDiscoveredServer(response); });
    preferences.autoDetect.onChange.Add(*this, [this](Scope) {
        if (preferences.autoDetect.Get()) forcedDisconnect = false;
    });
}

void StartNetwork::Start() {
    if (LumoraConfig::Get().viewerMode == ViewerMode::Server)
        StartServer();
    else
        Discovery().StartDiscovery();
}

// For the guide's station.

bool StartNetwork::ServerRuns() const { return Manager().ServerActive(); }

void StartNetwork::StartServer(int port) {
    if (ServerRuns()) return Log::Warning("[StartNetwork StartServer] Server already active");
    if (port == 0) port = NetworkTools::GetPortPref(preferences.serverPort);
    serverAddress = fmt::format("{}:{}", LumoraConfig::localIP, port);
    SetServerStatusText("Networking/ServerStartingOnX");
    std::string error;
    auto tryAgain = [self = Ref(this)] {
        if (self) self->StartServer();
    };
    if (!Manager().StartHost(port, &error)) {
        Log::Info("[StartNetwork StartServer] Port {}: {}", port, error);
        SetServerStatusText("Networking/ErrorX");
        return Dialogs::Get().ShowRetry(
            LanguageTools::GetTranslation("Networking/CannotStart", {}, {std::to_string(port)}),
            LanguageTools::GetTranslation("Networking/CannotStartTitle"), tryAgain);
    }
    forcedDisconnect = false;
    if (Discovery().AdvertiseServerGuarded(&error)) return;
    Log::Warning("[StartNetwork StartServer] The station can't be found: {}", error);
    Dialogs::Get().ShowError(LanguageTools::GetTranslation("Networking/CannotBeFound", {}, {serverAddress}),
                             LanguageTools::GetTranslation("Networking/CannotBeFoundTitle"), 0, {}, {}, "red");
}

void StartNetwork::StopServer() {
    forcedDisconnect = true;
    Discovery().StopDiscovery();
    Manager().StopHost();
}

void StartNetwork::NetOnStartServer() {
    Log::Info("[StartNetwork] The session runs on {}", serverAddress);
    SetServerStatusText("Networking/ServerRunningOnX");
}

void StartNetwork::NetOnStopServer() { SetServerStatusText("Networking/ServerStopped"); }

// For all other devices.

void StartNetwork::OnDiscoveredServer(const DiscoveryResponse& response) {
    if (response.projectCode != Customization::Get().appSettings.projectCode || !response.error.empty()) return;
    bool known = discoveredServers.contains(response.uri);
    if (!known && !HasRoomForStation()) return;
    if (!known) Log::Info("[StartNetwork] Found a station: {}", response.uri);
    discoveredServers[response.uri] = response;
    discoveredServers[response.uri].receiveTime = float(Time::Real());
    known ? preferences.automaticServerUrl.SetForThisRun(response.uri)
          : preferences.automaticServerUrl.Set(response.uri);
}

/// Silent stations are removed when the list is full: pretended ones must not keep out the real one for ever.
bool StartNetwork::HasRoomForStation() {
    constexpr float silence = 10;
    if (discoveredServers.size() < mostStations) return true;
    std::erase_if(discoveredServers,
                  [now = float(Time::Real())](auto& station) { return now - station.second.receiveTime > silence; });
    return discoveredServers.size() < mostStations;
}

bool StartNetwork::ConnectsByItself() const {
    auto* packages = TourPackageManager::Instance();
    return LumoraConfig::Get().viewerMode == ViewerMode::Player && preferences.autoConnect.Get() && !forcedDisconnect &&
           !Manager().NetworkActive() && !connecting.Running() && Time::Real() - lastConnectionCheck > reconnectTime &&
           Time::Real() > timeAfterStart && (!packages || packages->unpackingFinished);
}

/// A guide may start the station first, and join the visitors' network afterwards.
void StartNetwork::FollowOwnAddress() {
    constexpr double interval = 3;
    if (Time::Real() - lastAddressCheck < interval) return;
    lastAddressCheck = Time::Real();
    std::string now = NetworkTools::GetLocalIP();
    if (std::exchange(LumoraConfig::localIP, now) == now) return;
    Log::Info("[StartNetwork] This device's address is now {}", now);
    if (!ServerRuns()) return;
    serverAddress = fmt::format("{}:{}", now, Manager().Port());
    SetServerStatusText("Networking/ServerRunningOnX");
}

void StartNetwork::Update() {
    FollowOwnAddress();
    if (!ConnectsByItself()) return;
    lastConnectionCheck = Time::Real();
    std::string address = preferences.autoDetect.Get() ? preferences.automaticServerUrl.Get() : "";
    if (address.empty()) address = preferences.manualServerUrl.Get();
    if (!address.empty()) ConnectTo(std::move(address));
}

void StartNetwork::ConnectToServer(std::string_view address) {
    bool isThere = address.empty() || ValidateAddress(address) == ValidateAddress(displayServerAddress);
    if (clientIsConnected && isThere) return RemoteControl::The().JoinSession();
    DisconnectFromServer();
    forcedDisconnect = false;
    preferences.autoJoin.SetForThisRun(true);
    // A station that was found earlier may be gone, and whoever types an address means another one.
    preferences.automaticServerUrl.Set("");
    if (!address.empty()) return ConnectTo(std::string(address));
    if (preferences.autoDetect.Get())
        connecting = StartRoutine(JoinWhoAnswers());
    else if (preferences.manualServerUrl.Get().empty())
        SetStatusText("Networking/NoAddress");
    else
        ConnectTo(preferences.manualServerUrl.Get());
}

Routine StartNetwork::JoinWhoAnswers() {
    constexpr double patience = 4;
    SetStatusText("Networking/Searching");
    Discovery().BroadcastDiscoveryRequest();
    co_await Until([] { return !preferences.automaticServerUrl.Get().empty(); }, patience);
    std::string address = preferences.automaticServerUrl.Get();
    if (address.empty()) address = preferences.manualServerUrl.Get();
    if (address.empty()) co_return SetStatusText("Networking/NoGuide");
    ConnectTo(std::move(address));
}

void StartNetwork::ConnectTo(std::string address) {
    lastConnectionCheck = Time::Real();
    for (auto* other : {"enet://", "http://", "https://", "kcp://"}) address = Replace(address, other, "");
    displayServerAddress = address.substr(0, address.find_last_not_of('/') + 1);
    std::string valid = ValidateAddress(address);
    if (valid.empty()) return SetStatusText("Networking/InvalidRemoteAddressX", {displayServerAddress});
    if (displayServerAddress != lastServerErrorAddress) ResetErrors();
    SetStatusText("Networking/ConnectingToX", {displayServerAddress});
    size_t colon = valid.rfind(':');
    connecting.Stop();
    connecting = StartRoutine(
        Connect(valid.substr(scheme.size(), colon - scheme.size()),
                ReadInteger(std::string_view(valid).substr(colon + 1)).value_or(preferences.serverPort.Standard())));
}

Routine StartNetwork::Connect(std::string host, int port) {
    std::string address = host;
    if (host.find_first_not_of("0123456789.") != host.npos) address = co_await LookUpHost(host);
    std::string error = "no such host";
    if (!address.empty() && Manager().StartClient(address, port, &error)) co_return;
    Log::Info("[StartNetwork] {}:{}: {}", host, port, error);
    SetStatusText(address.empty() ? "Networking/NoGuideAtX" : "Networking/ConnectionError", {displayServerAddress});
}

std::string StartNetwork::ValidateAddress(std::string_view address) {
    // An IPv4 address or a name with a dot, then perhaps a port.
    static const Pattern form(
        R"re(^(?:\w+://)?((?!0+\.)(?:(?:25[0-5]|2[0-4][0-9]|1?[0-9]?[0-9])\.){3}(?:25[0-5]|2[0-4][0-9]|1?[0-9]?[0-9])|)re"
        R"re((?:[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z]{2,})(?::([0-9]{1,5}))?/?\z)re",
        Pattern::IgnoreCase);
    auto match = form.Find(address);
    if (!match) return {};
    const std::string &host = (*match)[1], &typed = (*match)[2];
    int port = typed.empty() ? preferences.serverPort.Standard() : ReadInteger(typed).value_or(0);
    return port < 1 || port > 65535 ? std::string() : fmt::format("{}{}:{}", scheme, host, port);
}

void StartNetwork::DisconnectFromServer() {
    forcedDisconnect = true;
    connecting.Stop();
    if (!Manager().ClientActive()) return;
    Manager().StopClient();
    lastConnectionCheck = Time::Real();
}

void StartNetwork::MarkAddressDirty(std::string message) {
    lastServerErrorAddress = displayServerAddress;
    reconnectTime = timeAfterRefusal;
    statusText = std::move(message);
    onStatusChanged();
}

void StartNetwork::ResetErrors() {
    lastServerErrorAddress.clear();
    reconnectTime = usualReconnectTime;
}

void StartNetwork::NetOnClientConnect() {
    clientIsConnected = true;
    Log::Info("[StartNetwork] Connected to {}", displayServerAddress);
    TellSkin(true);
    SetStatusText("Networking/ConnectedToX", {displayServerAddress});
    onConnected();
}

void StartNetwork::NetOnDisconnectedFromServer() { lastConnectionCheck = Time::Real(); }

void StartNetwork::NetOnStopClient() {
    if (std::exchange(clientIsConnected, false)) {
        Log::Info("[StartNetwork] Disconnected");
        TellSkin(false);
        onDisconnected();
    } else if (!forcedDisconnect) {
        return SetStatusText("Networking/NoGuideAtX", {displayServerAddress});
    }
    SetStatusText("Networking/Disconnected");
}

// Texts for the user.

void StartNetwork::SetStatusText(std::string_view term, const std::vector<std::string>& arguments) {
    statusText = term.empty() ? "" : LanguageTools::GetTranslation(term, {}, arguments);
    onStatusChanged();
}

void StartNetwork::SetServerStatusText(std::string_view term) {
    serverStatusText = LanguageTools::GetTranslation(term, {}, {serverAddress});
    onStatusChanged();
}

} // namespace lumora
