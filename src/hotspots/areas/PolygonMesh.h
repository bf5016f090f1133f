#pragma once

#include "engine/graphics/Collider.h"
#include "engine/graphics/Drawable.h"
#include "hotspots/areas/PolygonGeometry.h"
#include "scripts/ScriptTarget.h"

namespace lumora {

/// The visible shape of an area, which pointers hit: its fill and its outline. At first it is invisible and can't be
/// hit.
class PolygonMesh : public Component, public ScriptTarget {
public:
    /// Makes an object with the mesh.
    static PolygonMesh& Create(Object& parent, const PolygonGeometry& geometry);

    /// The outline's thickness is in metres.
    void SetColors(const Colour& background, const Colour& outline, float thickness);
    /// Fades in or out, starting from the present opacity.
    void SetVisibility(bool visible);
    bool Fade(float from, float to, float seconds) override;
    void SetCollidersEnabled(bool enabled) { meshCollider->SetEnabled(enabled); }
    glm::vec3 Middle() const;

private:
    void ApplyFadeAlpha(float alpha);

    Ref<MeshRenderer> meshRenderer;
    Ref<LineRenderer> lineRenderer;
    Ref<MeshCollider> meshCollider;
    Colour backgroundColor{0}, outlineColor{0};
    float fadeAlpha = 0, scriptAlpha = 1;
    bool fadeTargetVisible = false;
};

} // namespace lumora
