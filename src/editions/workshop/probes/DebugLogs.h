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

// The log for where nobody sees a terminal: a headset, or another device in the network. Both take the lines of the
// main thread.

/// A board in the scene, 1.6 metres wide, with the last hundred lines of the log. Warnings are left out.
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

/// Tells the whole local network what is logged, a datagram for each line. Nothing unless the log may leave the device
/// (LumoraConfig::enableRemoteLog): everybody in the network can read it.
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
