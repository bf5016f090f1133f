#pragma once

#include "engine/scene/Object.h"
#include "engine/sound/SoundSource.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// Shows bubbles that rise from one object at a time.
class BubbleManager : public Component, public SettingsClass, public Singleton<BubbleManager> {
public:
    using SettingsClass::SettingsClass;

    SETTING(float, bubbleTimeout, 4, "seconds that they rise, unless they are told otherwise");
    SETTING(bool, playBubbleSound, true, "they can be heard");
    SETTING(float, bubbleVolume, 0.6f, "how loudly, from 0 to 1");

    void Awake() override;
    void Update() override;

    /// Bubbles follow the object for `timeout` seconds; -1 stands for the usual time.
    void ShowBubbles(Object& target, float timeout = -1);

private:
    void Stop();

    Ref<Object> emitter, followTarget;
    Ref<SoundSource> bubbleAudio;
    double endTime = 0;
    /// Whether new bubbles appear.
    bool isBubbling = false;
};

/// Shows bubbles from the first child of its object when the object is clicked: a fish in a panorama, for example. An
/// object without a shape to click on gets a ball.
class FishBubbles : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(float, radius, 0.3f, "of that ball, in metres");
    void Start() override;

private:
    void Activated();
};

} // namespace lumora
