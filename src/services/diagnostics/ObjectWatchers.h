#pragma once

#include "engine/scene/Object.h"
#include "engine/xr/HeadsetState.h"
#include "foundation/edition/SettingsClass.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>

namespace lumora {

// Components that show developers the state of other objects and of the controllers.

/// Logs when an object is switched on or off; without one, when its own is.
class DebugActive : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override;
    void OnEnable() override;
    void Start() override { CheckState("Start"); }
    void Update() override { CheckState("Update"); }
    void OnDisable() override;

    SETTING(Ref<Object>, CheckObject, {}, "the object that is watched");

private:
    void CheckState(std::string_view when);
    bool lastState = true, watchesItself = false;
};

/// Shows the positions of the controllers' sticks, and counts how often they are pressed.
class DebugTextPanel : public Component {
public:
    void Start() override { text = std::make_unique<ProbeText>(GetObject()); }
    void Update() override;

private:
    std::unique_ptr<ProbeText> text;
    int clickCounter = 0;
    PerSide<bool> lastClickState;
};

/// Shows a value of several objects as it changes.
class DebugTransforms : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override { text = std::make_unique<ProbeText>(GetObject()); }
    void Update() override;

    enum class TransformType { LocalPosition, WorldPosition, LocalRotation, LocalScale, Active, CanvasType };
    struct TransformData : SettingsClass {
        using SettingsClass::SettingsClass;
        SETTING(Ref<Object>, target, {}, "the object");
        SETTING(TransformType, transformType, TransformType::LocalPosition, "what is shown of it");
        std::string ValueText() const;
    };
    SETTING(std::vector<TransformData>, objectsToDebug, {}, "what is shown, in this order");

private:
    std::unique_ptr<ProbeText> text;
};

} // namespace lumora
