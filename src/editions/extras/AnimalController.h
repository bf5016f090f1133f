#pragma once

#include "editions/extras/Creature.h"

namespace lumora {

/// Makes its creature a companion that follows somebody who walks away, and greets whoever clicks on it.
class AnimalController : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(Ref<Object>, followTarget, {}, "whom it follows; none: nobody");
    SETTING(float, followTargetNearDistance, 2, "metres; nearer than this it goes its own way again");
    SETTING(float, followTargetFarDistance, 5, "metres; farther than this it comes along");
    SETTING(int, emoteAnimationID, -1, "what it does when it is clicked. 0: it jumps, 1: it turns, -1: nothing");
    SETTING(bool, playAttackSound, true, "it grunts when it is clicked");
    SETTING(std::string, emoteSound, "", "a sound for PlaySound, in the edition's folder");

    void Start() override;
    void Update() override;
    void PlaySound();

private:
    void Follow(bool on);
    void PlayEmote();

    Ref<Creature> creature;
    Ref<SoundSource> emoteSource;
    bool followingTarget = false;
};

/// A young creature that runs to its mother when she is far away.
class PiggyAIBehavior : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(Ref<Object>, mommaPigTransform, {}, "its mother");
    SETTING(float, nearMommaDistance, 2, "metres; here it does what it did before");
    SETTING(float, farMommaDistance, 5, "metres; farther away it runs to her");

    void Start() override { creature = GetObject().GetOrAdd<Creature>(); }
    void Update() override;

private:
    Ref<Creature> creature;
    Ref<Object> originalTarget;
    bool isRunningToMomma = false;
};

} // namespace lumora
