#pragma once

#include "foundation/edition/SettingsClass.h"
#include "streaming/streams/GameViewEncoder.h"

namespace lumora {

/// Other ways in which the live view can reach its viewers. Headsets and stations need the same settings.
class LiveViewOptions : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(VelaMediaViewTargetIndex, eye, VelaMediaViewTargetIndex::Left,
            "what is sent of a headset's view: Left, Right, or Stereo for both side by side");
    SETTING(Ref<Object>, preview, {}, "shows on the headset, too, what is sent");
    SETTING(bool, supportMulticast, false,
            "one copy for all who watch goes to a group's address: anybody in the network can take it there");
    SETTING(std::string, multicastAddress, "239.255.255.255", "that of the group");
    SETTING(bool, forceBroadcast, false, "a station speaks to all headsets in the network at once");

    void Start() override;
};

} // namespace lumora
