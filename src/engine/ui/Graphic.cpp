/*
 * Implements the basic shapes that a canvas shows: plates, rings, pictures and meshes. Setters
 * store a value and mark the graphic as changed, and Paint later hands the stored values to a
 * CanvasPainter. Hit tests take the same rectangle and corner radii as the painting, widened by
 * the padding for pointers.
 */
#include "engine/ui/Graphic.h"

#include "engine/ui/Canvas.h"
namespace lumora {

void Graphic::OnEnable() { Canvas::ContentChanged(GetObject()); }

void Graphic::OnDisable() {
    // The last painting would keep a texture that its owner may give back meanwhile.
    picture = {};
    // The painting was just dropped, so the graphic needs a new one when it is enabled again.
    changed = true;
    Canvas::ContentChanged(GetObject());
}

// Adds the rectangle if the object has none, so even this const call can change the object.
Rectangle& Graphic::Place() const { return GetObject().GetOrAdd<Rectangle>(); }

void Graphic::SetTint(const Colour& colour) {
    if (tint == colour) return;
    tint = colour;
    Changed();
}

void Graphic::SetOutsideClip(bool on) {
    outsideClip = on;
    Changed();
}

bool Graphic::Covers(glm::vec2 local) const { return CoversBox(local, 0); }

bool Graphic::CoversBox(glm::vec2 local, float radius) const {
    const Rect& place = Place().Local();
    glm::vec2 half = place.size / 2.0f + targetPadding;
    // The radius grows with the padding to keep the corners' shape, but stays at most half the
    // shorter side. Zero distance, the edge itself, still counts as inside.
    return BoxDistance(local - place.Centre(), half,
                       std::clamp(radius + targetPadding, 0.0f, std::min(half.x, half.y))) <= 0;
}

void Plate::Paint(CanvasPainter& painter) {
    const Rect& place = Place().Local();
    painter.AddShadow(place, radii, shadowOffset, shadowBlur, shadowSpread, shadowColour);
    painter.AddBox(place, radii, tint, border, borderColour);
}

bool Plate::Covers(glm::vec2 local) const { return CoversBox(local, radii); }

bool Graphic::CoversBox(glm::vec2 local, glm::vec4 radii) const {
    glm::vec2 from = local - Place().Local().Centre();
    // Picks the corner by the quarter in which the point lies, with y upwards: left and below the
    // centre takes x, right and below takes w.
    return CoversBox(local, from.x < 0 ? (from.y < 0 ? radii.x : radii.y) : (from.y < 0 ? radii.w : radii.z));
}

Plate& Plate::SetRadii(glm::vec4 values) {
    radii = values;
    Changed();
    return *this;
}

Plate& Plate::SetBorder(float width, const Colour& colour) {
    border = width;
    borderColour = colour;
    Changed();
    return *this;
}

Plate& Plate::SetShadow(glm::vec2 offset, float blur, float spread, const Colour& colour) {
    shadowOffset = offset;
    shadowSpread = spread;
    shadowBlur = blur;
    shadowColour = colour;
    Changed();
    return *this;
}

void Ring::Paint(CanvasPainter& painter) {
    const Rect& place = Place().Local();
    float radius = std::min(place.size.x, place.size.y) / 2;
    // Thickness 0 becomes the whole radius, which closes the hole. A fill of 0.25 sweeps 90
    // degrees.
    painter.AddArc(place.Centre(), radius, thickness > 0 ? thickness : radius, start, fill * 360, tint);
}

// The huge radius is cut down to half the shorter side, which makes a square place a circle. The
// hole of a ring counts as covered.
bool Ring::Covers(glm::vec2 local) const { return CoversBox(local, 1e6f); }

Ring& Ring::SetThickness(float value) {
    thickness = value;
    Changed();
    return *this;
}

Ring& Ring::SetFill(float fraction) {
    fill = std::clamp(fraction, 0.0f, 1.0f);
    Changed();
    return *this;
}

Ring& Ring::SetStart(float degrees) {
    if (std::exchange(start, degrees) != degrees) Changed();
    return *this;
}

void Picture::Paint(CanvasPainter& painter) {
    Rect place = Place().Local(), shown = part;
    if (!texture && !material) return;
    if (cover && texture && place.size.x > 0 && place.size.y > 0) {
        glm::vec2 pixels = part.size * glm::vec2(texture->Width(), texture->Height());
        glm::vec2 scale = place.size / pixels;
        // Shrinks the shown part along the axis that needs less enlarging, then centres it. A 100
        // by 100 texture in a place of 200 by 100 has scale (2, 1), so the part becomes (1, 0.5)
        // and begins at y 0.25.
        shown.size *= std::max(scale.x, scale.y) > 0 ? scale / std::max(scale.x, scale.y) : glm::vec2(1);
        shown.min += (part.size - shown.size) / 2.0f;
    }
    painter.AddPicture(place, shown, texture, radii, tint, material);
}

bool Picture::Covers(glm::vec2 local) const { return CoversBox(local, radii); }

LayoutSize Picture::Measure(int axis) const {
    if (!texture) return {-1, -1, -1};
    glm::vec2 pixels = part.size * glm::vec2(texture->Width(), texture->Height());
    return {0, pixels[axis], -1};
}

Picture& Picture::SetTexture(TexturePtr newTexture) {
    if (texture == newTexture) return *this;
    texture = std::move(newTexture);
    Changed();
    // Measure depends on the texture's size, so the rectangle must be marked as well as the
    // painting.
    Place().MarkDirty();
    return *this;
}

Picture& Picture::SetPart(const Rect& newPart) {
    part = newPart;
    Changed();
    return *this;
}

Picture& Picture::SetRadii(glm::vec4 values) {
    radii = values;
    Changed();
    return *this;
}

Picture& Picture::SetCover(bool on) {
    if (std::exchange(cover, on) != on) Changed();
    return *this;
}

Picture& Picture::SetMaterial(MaterialPtr newMaterial) {
    material = std::move(newMaterial);
    Changed();
    return *this;
}

void MeshGraphic::Paint(CanvasPainter& painter) { painter.AddMesh(mesh, material, tint); }

void MeshGraphic::SetMesh(MeshPtr newMesh, MaterialPtr newMaterial) {
    mesh = std::move(newMesh);
    material = std::move(newMaterial);
    Changed();
}

} // namespace lumora
