#pragma once

#include "engine/scene/Object.h"
#include "engine/sound/SoundSource.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// A little pig. It strolls about where it was put, or walks after somebody, and has its own ways of saying hello.
class Creature : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    enum class Behaviour { Passive, Companion };

    SETTING(float, size, 1, "1 is a grown pig of 80 centimetres");
    SETTING(float, walkSpeed, 0.5f, "metres a second");
    SETTING(float, strayDistance, 2, "how far it strays from its place, in metres");

    void Awake() override;
    void Update() override;

    /// A companion goes to `followerTarget`.
    Behaviour behaviour = Behaviour::Passive;
    Ref<Object> followerTarget;
    /// Where it wants to be whatever else it does; none: nowhere.
    Ref<Object> currentTarget;

    /// Along the ground: a viewer's eyes are high above it.
    float DistanceTo(const Object& other) const;

    /// 0: it jumps for joy. 1: it turns round.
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
    /// How far it has come in its stride; 0 while it stands.
    float stride = 0;
};

} // namespace lumora
