#pragma once

#include "engine/scene/Routine.h"
#include "foundation/edition/SettingsClass.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>

namespace lumora {

// Small components that a developer puts on an object to watch a single value.

/// Logs when its object turns.
class RotationLogger : public Component {
public:
    void Start() override { lastRotation = GetObject().Rotation(); }
    void Update() override;

private:
    glm::quat lastRotation{1, 0, 0, 0};
};

/// Shows the number of frames a second, twice a second. The key F hides it.
class TextFPSCounter : public Component {
public:
    void Start() override { text = std::make_unique<ProbeText>(GetObject()); }
    void Update() override;

private:
    std::unique_ptr<ProbeText> text;
    bool show = true;
    int framesCount = 0;
    double framesTime = 0;
};

/// Plays the sound on its object, such as that of a LoadAudio, at several volumes, and logs how loud the whole mix is
/// then.
class AudioLevelMeter : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override { StartRoutine(Measure()); }

    SETTING(float, measureDuration, 2, "seconds for each volume");
    SETTING(std::vector<float>, volumes, (std::vector{0.2f, 0.5f, 1.0f}), "from 0 to 1, in their order");

private:
    Routine Measure();
};

} // namespace lumora
