/*
 * Draws a polygon as a transparent fill with a closed outline, and gives pointers a collider of
 * the same shape. Create turns the geometry into renderers and collider; afterwards colours,
 * visibility and script fades all end in ApplyFadeAlpha, the one place that writes to the
 * renderers. Two factors are multiplied there, fadeAlpha for showing and hiding and scriptAlpha
 * for scripts, so neither overwrites the other.
 */
#include "hotspots/areas/PolygonMesh.h"

#include "engine/scene/Tween.h"
#include "ui/look/DrawingOrder.h"

namespace lumora {

static constexpr float fadeDuration = 0.2f;

// Corners are not shared between triangles: each point becomes its own vertex, and the indices
// simply count 0, 1, 2 and so on.
static MeshPtr MeshOf(const std::vector<glm::vec3>& triangles) {
    Mesh::Data data{.attributes = {3}};
    for (glm::vec3 point : triangles) {
        data.vertices.insert(data.vertices.end(), {point.x, point.y, point.z});
        data.indices.push_back(uint32_t(data.indices.size()));
    }
    return std::make_shared<Mesh>(std::move(data));
}

PolygonMesh& PolygonMesh::Create(Object& parent, const PolygonGeometry& geometry) {
    Object& object = Object::Create("PolygonalMesh", parent);
    auto& fill = object.Add<MeshRenderer>();
    fill.mesh = MeshOf(geometry.triangles);
    fill.material = std::make_shared<Material>("colour");
    fill.material->blend = Material::Blend::Transparent;
    fill.material->queue--; // so that the fill lies under the outline
    auto& line = object.Add<LineRenderer>();
    line.SetPoints(geometry.outline);
    line.closed = true;
    DrawingOrder::Put(fill, DrawingOrder::Area);
    DrawingOrder::Put(line, DrawingOrder::Area);

    auto& polygon = object.Add<PolygonMesh>();
    polygon.meshRenderer = fill;
    polygon.lineRenderer = line;
    polygon.meshCollider = object.Add<MeshCollider>();
    polygon.meshCollider->mesh = fill.mesh;
    polygon.SetCollidersEnabled(false);
    // Needs the renderers assigned above. At opacity 0 it disables both of them.
    polygon.ApplyFadeAlpha(0);
    return polygon;
}

void PolygonMesh::SetColors(const Colour& background, const Colour& outline, float thickness) {
    backgroundColor = background;
    outlineColor = outline;
    lineRenderer->width = thickness;
    ApplyFadeAlpha(fadeAlpha);
}

void PolygonMesh::SetVisibility(bool visible) {
    // Areas are updated together at each hover change, mostly without a change of their own; this
    // keeps such calls from starting the fade anew.
    if (std::exchange(fadeTargetVisible, visible) == visible) return;
    Tween::Float(*this, "alpha", fadeAlpha, visible ? 1 : 0, {.seconds = fadeDuration},
                 [this](float alpha) { ApplyFadeAlpha(alpha); });
}

glm::vec3 PolygonMesh::Middle() const {
    const Mesh& mesh = *meshRenderer->mesh;
    // The middle of the bounding box, as the object's own position is not where the shape lies.
    return GetObject().ToWorld((mesh.BoundsMin() + mesh.BoundsMax()) / 2.f);
}

bool PolygonMesh::Fade(float from, float to, float seconds) {
    Tween::Float(*this, "scriptAlpha", from, to, {.seconds = seconds}, [this](float alpha) {
        scriptAlpha = alpha;
        ApplyFadeAlpha(fadeAlpha);
    });
    return true;
}

// With both factors at 0.5 a colour keeps a quarter of its own opacity. A part whose result is 0
// is not drawn at all; the collider is not touched.
void PolygonMesh::ApplyFadeAlpha(float alpha) {
    fadeAlpha = alpha;
    alpha *= scriptAlpha;
    Colour faded(1, 1, 1, alpha);
    meshRenderer->material->Set("_Colour", backgroundColor * faded);
    lineRenderer->startColour = lineRenderer->endColour = outlineColor * faded;
    meshRenderer->SetEnabled(backgroundColor.a * alpha > 0);
    lineRenderer->SetEnabled(outlineColor.a * alpha > 0);
}

} // namespace lumora
