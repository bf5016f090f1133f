#include "session/SessionScene.h"

#include "foundation/edition/Placement.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "media/films/SkyboxVideoManager.h"
#include "session/CameraSync.h"
#include "session/RemoteControl.h"
#include "session/StartNetwork.h"
#include "session/joining/CustomAuthenticator.h"
#include "session/joining/CustomNetworkManager.h"
#include "session/joining/GetExternalIPAddress.h"
#include "session/joining/LegacyRemoteListener.h"
#include "session/mirroring/CamSynchronizer.h"
#include "session/mirroring/GuiArrowsControl.h"
#include "session/mirroring/RemoteViewer.h"
#include "session/mirroring/SyncMedia.h"
#include "session/mirroring/SyncStateManager.h"
#include "session/mirroring/WorldSpaceMouse.h"
#include "session/panels/AlignTools.h"
#include "session/panels/RemoteScreenLoader.h"
#include "session/panels/SessionSettings.h"
#include "session/panels/WindowsRemoteSettings.h"
#include "ui/widgets/OrderSynchronizer.h"

namespace lumora {

void BuildSession() {
    Object& network = Object::Create("NetworkManager");
    auto& manager = network.Add<CustomNetworkManager>();
    network.Add<CustomAuthenticator>(manager);
    network.Add<CustomNetworkDiscovery>();
    network.Add<LegacyRemoteListener>();
    network.Add<GetExternalIPAddress>();

    // All devices must use the same numbers.
    manager.AddSceneObject(1, RemoteControl::Build(manager));
    manager.AddSceneObject(2, Object::Create("LiveView").Add<LiveView>(manager));
    manager.AddSceneObject(3, WorldSpaceMouse::Build());

    Object& mirroring = Object::Create("CameraSync");
    mirroring.Add<CameraSync>();
    mirroring.Add<GuiArrowsControl>(manager);
    mirroring.Add<SyncStateManager>(manager);
    // What plays, in a mark or in the tour's interface, does so in time on all devices that show it.
    EventManager::onMediaShown.Add(mirroring, [](Object& medium, bool shown) {
        if (shown) medium.GetOrAdd<SyncMedia>();
    });
    // So does the film all around, as long as its place is open.
    if (auto* film = SkyboxVideoManager::Instance()) {
        film->onPlay.Add(mirroring, [film] { film->GetObject().GetOrAdd<SyncMedia>(); });
        EventManager::onResetPanorama.Add(*film, [film] {
            if (auto* sync = film->Get<SyncMedia>()) sync->Destroy();
        });
    }
    network.Add<StartNetwork>();
    // Preferences that are set for a session end with it.
    StartNetwork::onConnected.Add(network, Preferences::OnSessionStart);
    StartNetwork::onDisconnected.Add(network, Preferences::OnSessionEnd);
    AlignTools::Build();
    AddSessionSettings();
}

void AddSessionPlaceables() {
    Placement::Add<CamSynchronizer>("follows another object without its smallest movements");
    Placement::Add<OrderSynchronizer>("keeps its object's children in the same order on all devices of a session");
    Placement::Add<WindowsRemoteSettings>(
        "a panel with the headsets that this station has heard of; events open it as \"RemoteSettings\"");
    Placement::Add<RemoteScreenLoader>("a picture that users replace with their own \"remotescreen.jpg\"");
    Placement::Add<RemoteViewer>("darkens and silences the view while it is on");
}

} // namespace lumora
