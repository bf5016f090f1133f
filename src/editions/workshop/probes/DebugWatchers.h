#pragma once

#include "engine/video/VideoPlayer.h"
#include "foundation/edition/SettingsClass.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>

namespace lumora {

// Components that show a developer how a film, an object or the view changes.

/// Logs the settings of the film player on its object, and where it has stopped. Only if debug lines are on
/// (LumoraConfig::useDebugX).
class DebugMedia : public Component {
public:
    void Awake() override;
    void Update() override;

private:
    void FindPlayer();
    Ref<VideoPlayer> player;
    bool autoStart = false, loop = false;
    double currentTime = -1;
};

/// Logs where its object has moved, in debug lines.
class DebugPosition : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override { lastPosition = GetObject().Position(); }
    void Update() override;

    SETTING(bool, reportObjectsInRange, false, "also names the pictures and models around it");
    SETTING(float, range, 10, "metres");

private:
    void ReportObjectsInRange() const;
    glm::vec3 lastPosition{0};
};

/// Shows the rotation of the camera, of the camera's parent and of a pointer, and the current selection.
class DebugRotations : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override;
    void Update() override;
    void OnDisable() override { text.reset(); }

    SETTING(Ref<Object>, leftObject, {}, "a camera for the left eye");
    SETTING(Ref<Object>, pointerObject, {}, "a pointer");

private:
    Ref<Object> rigObject, trackObject;
    std::unique_ptr<ProbeText> text;
};

} // namespace lumora
