#pragma once

#include "engine/scene/Component.h"
#include "xr/devices/DeviceUse.h"

namespace lumora {

/// Begins anew when nobody has used the player for some minutes, so that the next visitor sees the first tour's start,
/// can point at it as the one before could at first, and is told how to look around. New packages are installed before
/// that. The menu is left, too, where the program starts with a tour that was named for that.
/// Takes no steps while its preference is off.
class InactivityResponse : public Component {
public:
    void Awake() override;
    void OnEnable() override;
    void Update() override;

private:
    Routine BeginAnew();
    bool SomebodyListens();

    /// When somebody last used a device, and when there was last a sign of anybody. A tour that comes counts as both.
    double lastUse = 0, lastSign = 0;
    /// When somebody was last there who would lose his place. A tour may come by itself, as its newer version does.
    double lastVisit = 0;
    /// Whether a film or sound plays, and whether it is a visitor's.
    bool playing = false, wanted = false;
    bool awaitsVisitor = false;
    RoutineHandle beginning;
    /// Whether the gaze was to point, before a visitor may have changed that with a key.
    bool gazeAtStart = false;
    DeviceUse devices;
};

} // namespace lumora
