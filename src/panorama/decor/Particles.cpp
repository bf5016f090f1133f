#include "panorama/decor/Particles.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "foundation/edition/EnumTables.h"

namespace lumora {

namespace {

using Kind = Particles::Kind;

/// The fields follow the shader's names.
struct ParticleLook {
    Kind kind;
    int count;
    glm::vec4 motion, spread, size;
    Colour colour{1};
};
constexpr ParticleLook particleLooks[] = {
    {Kind::Snow, 1500, {-0.9f, 0, 0.25f, 0}, {6, 1, 10, 0}, {0.035f, 0.035f, 1, 0}, {1.2f, 1.2f, 1.2f, 0.9f}},
    {Kind::Rain, 1800, {-8, 0, 0, 0}, {5, 1, 1.2f, 0}, {0.008f, 0.3f, 1, 0}, {0.85f, 0.9f, 1, 0.45f}},
    {Kind::Leaves, 260, {-0.7f, 0, 0.6f, 1}, {6, 1, 12, 0}, {0.07f, 0.12f, 1, 0}, {0.85f, 0.48f, 0.12f, 1}},
    {Kind::Butterflies, 50, {0.03f, 0, 0.9f, 3}, {5, 0.8f, 30, 0}, {0.07f, 0.06f, 2, 0}},
    {Kind::Confetti, 1100, {-0.8f, 0, 0.3f, 2}, {5, 1, 10, 0}, {0.03f, 0.05f, 0, 1}},
    {Kind::ConfettiRain, 250, {-0.6f, 0, 0.1f, 2}, {0.7f, 0.2f, 5, 0}, {0.02f, 0.03f, 0, 1}},
    {Kind::ConfettiBomb, 300, {0.3f, 0.5f, 0.03f, 2}, {1.2f, 0, 3.5f, 2}, {0.02f, 0.03f, 0, 1}},
    {Kind::ConfettiFountain, 300, {1.6f, 1.2f, 0.03f, 2}, {0.6f, 0, 3, 1}, {0.02f, 0.03f, 0, 1}},
    {Kind::Bubbles,
     60,
     {0.5f, 0, 0.03f, 0},
     {0.15f, 0.1f, Particles::ascent, 0},
     {0.045f, 0.045f, -1, 0},
     {0.85f, 0.95f, 1, 0.9f}},
};
static_assert(HasRowForEach(particleLooks, &ParticleLook::kind), "the rows stand in the order of Kind");

} // namespace

Particles::Particles(Kind kind) {
    const ParticleLook& look = particleLooks[int(kind)];
    Mesh::Data data;
    Random random(uint64_t(kind) + 1);
    for (uint32_t first = 0; first < uint32_t(look.count) * 4; first += 4) {
        glm::vec3 chance{random.Fraction(), random.Fraction(), random.Fraction()};
        for (glm::vec2 corner : {glm::vec2(-0.5f), {0.5f, -0.5f}, glm::vec2(0.5f), {-0.5f, 0.5f}})
            data.vertices.insert(data.vertices.end(), {chance.x, chance.y, chance.z, corner.x, corner.y});
        for (uint32_t corner : {0, 1, 2, 0, 2, 3}) data.indices.push_back(first + corner);
    }
    mesh = std::make_unique<Mesh>(std::move(data));
    material.blend = Material::Blend::Transparent;
    material.Set("_Motion", look.motion);
    material.Set("_Spread", look.spread);
    material.Set("_Size", look.size);
    material.Set("_Colour", look.colour);
    // Weather begins in the past, so that the air is full of it from the start.
    births = {kind == Kind::Bubbles ? 0 : -100, 1e9f, 0, 0};
}

void Particles::OnEnable() {
    Drawable::OnEnable();
    start = Time::Now();
    material.Set("_Births", births);
}

void Particles::End() { material.Set("_Births", glm::vec4(births.x, float(Time::Now() - start), 0, 0)); }

void Particles::Collect(const Camera&, DrawList& list) {
    material.Set("_Time", float(Time::Now() - start));
    list.push_back({.mesh = mesh.get(), .material = &material, .model = GetObject().WorldMatrix()});
}

} // namespace lumora
