#pragma once

#include "engine/scene/Object.h"
#include "engine/sound/SoundSource.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// A little pig. It strolls about where it was placed, or follows somebody, and has several ways of greeting.
class Creature : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    enum class Behaviour { Passive, Companion };

    SETTING(float, size, 1, "1 is a grown pig of 80 centimetres");
    SETTING(float, walkSpeed, 0.5f, "metres a second");
    SETTING(float, strayDistance, 2, "how far it strays from its place, in metres");

    void Awake() override;
    void Update() override;

    /// A companion follows `followerTarget`.
    Behaviour behaviour = Behaviour::Passive;
    Ref<Object> followerTarget;
    /// Where the creature wants to go, whatever its behaviour; none: nowhere.
    Ref<Object> currentTarget;

    /// Measured along the ground, because a viewer's eyes are high above it.
    float DistanceTo(const Object& other) const;

    /// Plays a greeting. 0: jumps for joy. 1: turns round.
    void PlayEmote(int id);
    bool Emoting() const { return emoteTime >= 0; }
    void PlayAttackSound();

private:
    Object* Goal() const { return currentTarget ? currentTarget.Get() : followerTarget.Get(); }
    void WalkTo(glm::vec3 place, float nearEnough);
    void Stroll();
    void Move(float steps);

    Ref<Object> body;
    Ref<SoundSource> voice;
    glm::vec3 home{0}, strollGoal{0};
    double restUntil = 0, emoteTime = -1;
    int emote = 0;
    /// Progress within one step; 0 while the creature stands.
    float stride = 0;
};

} // namespace lumora
