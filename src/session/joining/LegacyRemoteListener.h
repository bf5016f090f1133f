#pragma once

#include "engine/base/Event.h"
#include "engine/net/UdpSocket.h"
#include "engine/scene/Component.h"

namespace lumora {

/// Listens for an older kind of guide's station, which tries to reach players that can't answer it. The first time, the
/// user is told.
class LegacyRemoteListener : public Component {
public:
    static constexpr int legacyPort = 12346;

    /// The dialog's switch for never showing it again.
    static void DontShowAgainToggle(bool dontShow);

    void Start() override;
    void Update() override;
    void OnDestroy() override { socket.Close(); }

private:
    void StartListener();

    UdpSocket socket;
    bool listening = false, dialogShown = false;
};

} // namespace lumora
