/*
 * Walks a small pig over the ground. In each frame Update does one thing: it goes on with a
 * greeting, or else walks to a goal, or else strolls around home. The creature's own object
 * carries its place and direction, while the body below it gets the bobbing, jumping and spinning,
 * so the shadow stays on the ground. Awake must have run first, because the other steps use the
 * body and the voice.
 */
#include "editions/extras/Creature.h"

#include "editions/extras/Toy.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Random.h"
#include "engine/graphics/Drawable.h"

#include <glm/gtc/constants.hpp>

namespace lumora {

namespace {

/// The legs are separate objects, so that they can swing.
Object& BuildPig(Object& parent) {
    constexpr Colour pink(0.95f, 0.66f, 0.64f, 1), rose(0.86f, 0.48f, 0.49f, 1), ink(0.15f, 0.13f, 0.14f, 1);
    Toy toy;
    toy.Paint(pink)
        .Tube({{{0, 0.36f, -0.16f}, 0.17f}, {{0, 0.36f, 0}, 0.19f}, {{0, 0.37f, 0.16f}, 0.165f}})
        .Tube({{{0, 0.45f, 0.3f}, 0.13f}, {{0, 0.43f, 0.36f}, 0.11f}});
    toy.Paint(rose)
        .Tube({{{0, 0.41f, 0.44f}, 0.055f}, {{0, 0.41f, 0.48f}, 0.055f}})
        .Tube({{{0, 0.42f, -0.32f}, 0.015f}, {{0.03f, 0.47f, -0.36f}, 0.013f}, {{-0.01f, 0.5f, -0.38f}, 0.01f}});
    for (float side : {-1.f, 1.f}) {
        toy.Paint(rose).Tube({{{side * 0.08f, 0.54f, 0.29f}, 0.04f}, {{side * 0.13f, 0.6f, 0.33f}, 0.012f}});
        toy.Paint(ink)
            .Tube({{{side * 0.062f, 0.485f, 0.425f}, 0.014f}, {{side * 0.062f, 0.488f, 0.427f}, 0.014f}})
            .Tube({{{side * 0.02f, 0.41f, 0.528f}, 0.01f}, {{side * 0.02f, 0.41f, 0.529f}, 0.01f}});
    }
    Object& pig = toy.AddTo(parent, "Pig");
    Toy leg;
    leg.Paint(pink).Tube({{{0, 0, 0}, 0.06f}, {{0, -0.2f, 0}, 0.048f}});
    // The hips go round the body, front pair first. Move gives neighbours in this list opposite
    // swings, so diagonal legs move together; another order would change the gait.
    for (glm::vec3 hip :
         {glm::vec3(-0.09f, 0.25f, 0.15f), {0.09f, 0.25f, 0.15f}, {0.09f, 0.25f, -0.17f}, {-0.09f, 0.25f, -0.17f}})
        leg.AddTo(pig, "Leg").SetLocalPosition(hip);
    return pig;
}

/// Adds a soft dark spot on the ground. Without it the creature seems to float over the panorama.
void AddShadow(Object& parent, float size) {
    constexpr int side = 32;
    Image spot(side, side);
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++) {
            float away = glm::length(glm::vec2(x, y) + 0.5f - side / 2.f) / (side / 2.f);
            // Full strength up to a fifth of the radius, then fading to nothing at the edge. At
            // 0.6 of the radius alpha is 60.
            spot.Pixel(x, y)[3] = uint8_t(120 * glm::smoothstep(1.f, 0.2f, away));
        }
    auto& shadow = Object::Create("Shadow", parent).Add<MeshRenderer>();
    shadow.mesh = Mesh::Quad();
    shadow.material = std::make_shared<Material>("unlit");
    shadow.material->blend = Material::Blend::Transparent;
    shadow.material->Set("_Texture", Texture::Create(spot));
    shadow.GetObject().SetLocalRotation(Euler(90, 0, 0));
    shadow.GetObject().SetLocalScale(glm::vec3(0.6f, 1.1f, 1) * size);
}

Random& Chance() {
    static Random random(1);
    return random;
}

// One length for each greeting; PlayEmote takes its highest id from this table.
constexpr double emoteSeconds[] = {1.2, 1.5};

} // namespace

void Creature::Awake() {
    // Move divides by the size, so zero must not get through.
    size = std::clamp(size, 0.05f, 20.f);
    body = BuildPig(GetObject());
    body->SetLocalScale(size);
    AddShadow(GetObject(), size);
    voice = GetObject().Add<SoundSource>();
    voice->SetPlace(&GetObject());
    home = strollGoal = GetObject().LocalPosition();
}

void Creature::Update() {
    if (Emoting()) {
        emoteTime += Time::Delta();
        auto part = float(std::min(emoteTime / emoteSeconds[emote], 1.0));
        // Three hops in one greeting: the sine's sign is dropped, so each half wave is a jump.
        float jump = std::abs(std::sin(part * 3 * glm::pi<float>()));
        body->SetLocalPosition({0, emote == 0 ? jump * 0.25f * size : 0, 0});
        body->SetLocalRotation(Euler(0, emote == 1 ? part * 360 : 0, 0));
        // A negative time means that no greeting runs. The spin ends at 360 degrees, so the body
        // already faces forwards again.
        if (part >= 1) emoteTime = -1;
        return;
    }
    constexpr float keptDistance = 1.2f;
    // A current target goes before the followed one. A companion without either strolls.
    if (Object* goal = currentTarget || behaviour == Behaviour::Companion ? Goal() : nullptr) {
        // Home moves along, so a creature that loses its goal strolls where it is and does not
        // walk back.
        home = strollGoal = GetObject().LocalPosition();
        const Object* parent = GetObject().Parent();
        WalkTo(parent ? parent->ToLocal(goal->Position()) : goal->Position(), keptDistance);
    } else {
        Stroll();
    }
}

float Creature::DistanceTo(const Object& other) const {
    glm::vec3 way = other.Position() - GetObject().Position();
    return std::hypot(way.x, way.z);
}

void Creature::Stroll() {
    if (Time::Now() < restUntil) return Move(0);
    // The walk stops at 0.04, inside this limit of 0.05. Were it the other way round, the creature
    // would stand short of its goal and never choose another.
    if (glm::distance(GetObject().LocalPosition(), strollGoal) > 0.05f) return WalkTo(strollGoal, 0.04f);
    restUntil = Time::Now() + 1 + 3 * Chance().Fraction();
    // Measured from home and not from the present place, so that strolls do not add up and lead it
    // away.
    strollGoal = home + Euler(0, 360 * Chance().Fraction(), 0) * glm::vec3(0, 0, strayDistance * Chance().Fraction());
}

/// Walks on its own ground level, whatever the height of `place`.
void Creature::WalkTo(glm::vec3 place, float nearEnough) {
    glm::vec3 way = place - GetObject().LocalPosition();
    way.y = 0;
    // What is left excludes the distance to keep, so a goal that is already near enough stops the
    // walk, and the last step cannot overshoot.
    float left = glm::length(way) - nearEnough, step = walkSpeed * float(Time::Delta());
    if (left <= 0) return Move(0);
    glm::quat wanted = LookRotation(way);
    // Closes a share of the remaining angle: a tenth in a frame of 0.02 seconds. The cap keeps a
    // long frame from turning too far.
    float turn = std::min(1.f, 5 * float(Time::Delta()));
    GetObject().SetLocalRotation(glm::slerp(GetObject().LocalRotation(), wanted, turn));
    GetObject().SetLocalPosition(GetObject().LocalPosition() + Normalised(way) * std::min(step, left));
    Move(step);
}

// A full swing of the legs covers 0.35 metres times the size, so larger pigs take longer steps.
// Zero puts the legs upright.
void Creature::Move(float steps) {
    constexpr float strideLength = 0.35f;
    stride = steps > 0 ? stride + steps / (strideLength * size) * glm::two_pi<float>() : 0;
    float swing = 25 * std::sin(stride), side = 1;
    for (Object* part : body->Children())
        if (part->Name() == "Leg") part->SetLocalRotation(Euler((side = -side) * swing, 0, 0));
    body->SetLocalPosition({0, 0.01f * size * std::abs(std::sin(stride)), 0});
}

// An id out of range becomes the nearest valid one, such as 7 to 1. A greeting that is still
// running starts afresh.
void Creature::PlayEmote(int id) {
    emote = std::clamp(id, 0, int(std::size(emoteSeconds)) - 1);
    emoteTime = 0;
}

void Creature::PlayAttackSound() {
    // The sound is opened at the first grunt and kept for later ones.
    if (!voice->IsOpen())
        voice->Open(Address::OfProgram("file://" + (Folders::Assets() / "sounds/grunt.wav").string()));
    voice->Stop();
    voice->Play();
}

} // namespace lumora
