#include "streaming/liveview/LiveViewOptions.h"

#include "streaming/transport/VelaClientComponent.h"
#include "streaming/transport/VelaNetworkManager.h"

namespace lumora {

void LiveViewOptions::Start() {
    auto* link = VelaNetworkManager::Instance();
    if (!link) return;
    if (auto* encoder = link->Get<GameViewEncoder>()) {
        encoder->viewTargetIndex = eye;
        encoder->preview = preview;
    }
    link->serverSettings.supportMulticast = link->clientSettings.supportMulticast = supportMulticast;
    link->multicastAddress = multicastAddress;
    link->clientSettings.forceBroadcast = forceBroadcast;
    // An open link still uses the old settings, and is opened anew.
    if (!link->Initialised()) return;
    if (!link->Client()) return link->InitAsServer();
    std::string address = link->Client()->ServerIP();
    int port = link->Client()->ServerListenPort();
    link->InitAsClient();
    // A station that has chosen its headset stays with it.
    if (!link->clientSettings.autoNetworkDiscovery) link->Client()->SetServer(address, port);
}

} // namespace lumora
