/*
 * Gives the network manager its role and decides which stations its gate lets in. With a discovery
 * the device becomes a client and passes on the headsets it hears of; without one it becomes a
 * server, if the user's preference allows. A headset's gate is fed by answers to the search, by
 * the session's typed address and by two preferences, and Update keeps it in step with the guided
 * visit.
 */
#include "streaming/liveview/VelaNetworkStarter.h"

#include "engine/base/Texts.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/NetworkTools.h"
#include "foundation/storage/VelaLogging.h"
#include "session/RemoteControl.h"
#include "session/StartNetwork.h"
#include "streaming/station/VelaHeadsetDiscovery.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "streaming/transport/VelaServerComponent.h"

namespace lumora {

static void LogStart(std::string_view message) { VelaLogging::Log(message, "VelaNetworkStarter"); }

void VelaNetworkStarter::Awake() {
    if (!discovery) return StartAsHeadset();
    manager.networkType = VelaNetworkType::Client;
    // Only the role and the port are set here; the link itself is not opened.
    manager.clientSettings.clientListenPort = NetworkTools::GetPortPref(preferences.velaClientPort);
    CustomNetworkDiscovery::OnHeadsetFound.Add(*this, [this](auto& request, auto&, auto& from) {
        discovery->OnHeadsetDiscovered(from.address, request.velaServerPort, request.userName, request.id);
    });
}

void VelaNetworkStarter::StartAsHeadset() {
    manager.serverSettings.serverListenPort = NetworkTools::GetPortPref(preferences.velaServerPort);
    // The gate gets its rules before the server opens, so that the first station to call is
    // already judged by them.
    AdmitStations();
    if (preferences.runVelaServer.Get()) {
        LogStart("AutoInit disabled - manually initializing VelaNetworkManager as Server");
        manager.InitAsServer();
    } else {
        LogStart("Vela server not started: disabled by bRunVelaServer preference");
    }
    // Added whether or not the server has started, so that the user can switch it on later.
    preferences.runVelaServer.onChange.Add(*this,
                                           [this](Scope) { OnRunVelaServerChanged(preferences.runVelaServer.Get()); });
}

void VelaNetworkStarter::AdmitStations() {
    CustomNetworkDiscovery::OnStationAnswered.Add(*this, [this](const DiscoveryResponse& station) {
        // An answer with an error, or from another project, admits nobody.
        if (station.error.empty() && station.projectCode == Customization::Get().appSettings.projectCode)
            manager.gate.Admit(station.endPoint.address);
    });
    StartNetwork::onConnected.Add(*this, [this] { StartRoutine(AdmitTypedStation()); });
    preferences.velaStations.Follow(*this, [this](const std::string& addresses) {
        // The set drops repeated entries, and the empty name is erased after trimming: "a, ,a"
        // leaves just "a". The whole list is handed over each time, so an address taken out of the
        // preference is no longer among the named ones.
        std::set<std::string> named;
        for (const std::string& address : Split(addresses, ",")) named.emplace(Trim(address));
        named.erase("");
        manager.gate.SetNamed(std::move(named));
    });
    preferences.velaForEverybody.Follow(*this, [this](bool open) { manager.gate.SetOpen(open); });
}

/// Admits the session's station when the user has typed it, by address or name: the search may not reach it.
Routine VelaNetworkStarter::AdmitTypedStation() {
    std::string url = StartNetwork::ValidateAddress(preferences.manualServerUrl.Get());
    // An address found by the search takes the place of the typed one, which then must not be
    // admitted.
    bool wasFound = preferences.autoDetect.Get() && !preferences.automaticServerUrl.Get().empty();
    if (url.empty() || wasFound) co_return;
    size_t begin = url.find("//") + 2;
    std::string host = url.substr(begin, url.rfind(':') - begin);
    std::string address = co_await LookUpHost(host);
    // A name that cannot be looked up gives an empty address, and nobody is admitted.
    if (!address.empty()) manager.gate.Admit(address);
}

void VelaNetworkStarter::OnRunVelaServerChanged(bool run) {
    // The last choice wins. A closing that still waits would otherwise shut the server after the
    // user has switched it on again.
    applying.Stop();
    applying = StartRoutine(ApplyRunVelaServer(run));
}

void VelaNetworkStarter::Update() {
    // Who has left a guided visit stays alone until joining again, also while the session is gone.
    auto* session = RemoteControl::Instance();
    if (const PlayerScript* user = session ? session->localPlayer.Get() : nullptr)
        manager.gate.SetAlone(!user->isJoined);
    // When two players run on the same computer, only one can be watched.
    auto* server = manager.Server();
    // Worked out anew in each frame, so it follows both the server and the gate. It is 0 while
    // there is no server or the gate is shut.
    AppInfo::streamServerPort = server && !manager.gate.IsShut() ? server->Port() : 0;
}

/// Waits until the stations have been told that they are sent away.
Routine VelaNetworkStarter::ApplyRunVelaServer(bool run) {
    // A link that is already open is left alone, so that its stations are not cut off.
    if (run && manager.Initialised()) co_return;
    LogStart(run ? "Vela server enabled via settings toggle, initializing"
                 : "Vela server disabled via settings toggle, closing");
    if (run) co_return manager.InitAsServer();
    manager.CloseAllClientsConnection();
    // With no open link there is nobody to wait for.
    if (manager.Initialised()) co_await Seconds(0.5);
    manager.Close();
}

} // namespace lumora
