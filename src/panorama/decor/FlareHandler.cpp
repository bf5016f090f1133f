#include "panorama/decor/FlareHandler.h"

#include "engine/graphics/Camera.h"
#include "engine/scene/Tween.h"
#include "state/tour/NodeState.h"

namespace lumora {

namespace {

/// A reflection within the lens. `place` runs from 1 at the light through 0 in the middle of the view; `size` is in
/// half heights of the view.
struct FlareGhost {
    float place, size;
    glm::vec3 tint;
};
constexpr FlareGhost flareGhosts[] = {{0.55f, 0.06f, {1, 0.8f, 0.5f}},  {0.3f, 0.11f, {0.5f, 0.7f, 1}},
                                      {-0.2f, 0.045f, {0.6f, 1, 0.7f}}, {-0.45f, 0.15f, {1, 0.7f, 0.4f}},
                                      {-0.75f, 0.08f, {0.7f, 0.6f, 1}}, {-1.1f, 0.26f, {0.5f, 0.8f, 1}}};
struct FlareLook {
    float size, rays;
    int ghosts;
};
constexpr FlareLook flareAssets[] = {{0.6f, 3, 6}, {0.5f, 0, 4}, {0.8f, 6, 3}, {0.35f, 2, 0}};

} // namespace

void FlareHandler::Initialize(int type, const Colour& colour, float alpha, float blinding) {
    look = std::clamp(type, 1, int(std::size(flareAssets))) - 1;
    color = colour;
    initialBrightness = std::clamp(alpha / 100, 0.f, 1.f);
    flareBlinding = std::clamp(blinding / 100, 0.f, 1.f);
    Material material("flare");
    material.blend = Material::Blend::Transparent;
    material.testDepth = material.writeDepth = false;
    materials.assign(2 + std::size(flareGhosts), material);
}

void FlareHandler::FadeOut(float seconds) {
    Tween::Float(*this, "strength", strength, 0, {.seconds = seconds, .ease = Ease::Linear},
                 [this](float now) { strength = now; });
}

void FlareHandler::Collect(const Camera& camera, DrawList& list) {
    glm::vec3 seen = camera.WorldToScreen(GetObject().Position());
    if (seen.z <= 0 || seen.z > camera.farPlane || NodeState::mediaPlayingIsolated || materials.empty()) return;
    glm::vec2 place = glm::vec2(seen) / camera.PixelSize() * 2.f - 1.f, shape(camera.Aspect(), 1);
    // 0 in the middle of the view, 1 in a corner.
    float out = glm::length(place * shape) / glm::length(shape);
    size_t used = 0;
    auto add = [&](glm::vec2 middle, float size, glm::vec3 tint, float light, glm::vec4 parts) {
        if (light * strength <= 0.001f) return;
        Material& material = materials[used++];
        material.Set("_Place", glm::vec4(middle, size / shape));
        material.Set("_Colour", glm::vec4(tint * glm::vec3(color), light * strength));
        material.Set("_Shape", parts);
        list.push_back({.mesh = Mesh::Quad().get(),
                        .material = &material,
                        .model = GetObject().WorldMatrix(),
                        .sortingLayer = sortingLayer,
                        .order = order});
    };
    const FlareLook& own = flareAssets[look];
    float inView = std::clamp((1 - out) / 0.3f, 0.f, 1.f),
          ofGhosts = inView * std::min(1.f, out * out / (0.35f * 0.35f));
    add(place, own.size, glm::vec3(1), initialBrightness * inView, {1.2f, 0, own.rays, 0.15f});
    for (auto& ghost : std::span(flareGhosts).first(size_t(own.ghosts)))
        add(place * ghost.place, ghost.size, ghost.tint, initialBrightness * ofGhosts, {0, 0.16f, 0, 0});
    add(place, 2 * glm::length(shape), glm::vec3(1), flareBlinding * (1 - out), {0, 0, 0, 0.8f});
}

} // namespace lumora
