#include "panorama/decor/FlareHandler.h"

#include "engine/graphics/Camera.h"
#include "engine/scene/Tween.h"
#include "state/tour/NodeState.h"

#include <glm/gtc/matrix_transform.hpp>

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
    const Camera& main = Camera::Main() ? *Camera::Main() : camera;
    const Object &eye = camera.GetObject(), &head = main.GetObject();
    glm::vec3 light = GetObject().Position(), seen = eye.ToLocal(light), fromHead = head.ToLocal(light);
    if (std::min(seen.z, fromHead.z) <= 0 || seen.z > camera.farPlane) return;
    if (NodeState::mediaPlayingIsolated || materials.empty()) return;
    Rect window = camera.Window();
    auto placeOf = [&](glm::vec3 point) { return 2.f * (glm::vec2(point) / point.z - window.Centre()) / window.size; };
    // Both eyes see the same: what lies ahead of the head is in the middle of neither eye's picture.
    glm::vec2 place = placeOf(seen), middle = placeOf(eye.ToLocal(eye.Position() + head.Forward()));
    glm::vec2 shape(camera.Aspect(), 1);
    // 0 in the middle of the view, 1 in a corner.
    float out = glm::length(glm::vec2(fromHead) / fromHead.z) / glm::length(main.Window().size / 2.f);
    // The parts are placed by their materials, and reach into the view from beyond its edges.
    glm::mat4 before = glm::translate(eye.WorldMatrix(), glm::vec3(0, 0, 1));
    size_t used = 0;
    auto add = [&](glm::vec2 where, float size, glm::vec3 tint, float brightness, glm::vec4 parts) {
        if (brightness * strength <= 0.001f) return;
        Material& material = materials[used++];
        material.Set("_Place", glm::vec4(where, size / shape));
        material.Set("_Colour", glm::vec4(tint * glm::vec3(color), brightness * strength));
        material.Set("_Shape", parts);
        list.push_back({.mesh = Mesh::Quad().get(),
                        .material = &material,
                        .model = before,
                        .sortingLayer = sortingLayer,
                        .order = order,
                        .middle = light});
    };
    const FlareLook& own = flareAssets[look];
    float inView = std::clamp((1 - out) / 0.3f, 0.f, 1.f),
          ofGhosts = inView * std::min(1.f, out * out / (0.35f * 0.35f));
    add(place, own.size, glm::vec3(1), initialBrightness * inView, {1.2f, 0, own.rays, 0.15f});
    for (auto& ghost : std::span(flareGhosts).first(size_t(own.ghosts)))
        add(glm::mix(middle, place, ghost.place), ghost.size, ghost.tint, initialBrightness * ofGhosts,
            {0, 0.16f, 0, 0});
    add(place, 2 * glm::length(shape), glm::vec3(1), flareBlinding * (1 - out), {0, 0, 0, 0.8f});
}

} // namespace lumora
