#pragma once

#include "engine/base/Log.h"
#include "engine/net/UdpSocket.h"
#include "engine/scene/Component.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/ScrollView.h"
#include "foundation/edition/SettingsClass.h"

#include <deque>
#include <string>

namespace lumora {

// Show the log where there is no terminal: in a headset, or on another device in the network. Both only take lines from
// the main thread.

/// A board in the scene, 1.6 metres wide, with the last hundred lines of the log except warnings.
class DebugLogger : public Component {
public:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override { listening.End(); }
    void LateUpdate() override;

private:
    void HandleLog(const LogLine& line);

    std::deque<std::string> logMessages;
    bool changed = false;
    Ref<Label> logTextElement;
    Ref<ScrollView> scrollRect;
    Subscription listening;
};

/// Sends each line of the log to the whole local network, where everybody can read it. Does nothing unless
/// LumoraConfig::enableRemoteLog allows it.
class DebugLogBroadcaster : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override;
    void OnDisable() override;

    SETTING(std::string, broadcastAddress, "255.255.255.255", "who gets it: everybody, or one device");
    SETTING(int, broadcastPort, 9999, "the port on which they listen");

private:
    UdpSocket client;
    Subscription listening;
};

} // namespace lumora
