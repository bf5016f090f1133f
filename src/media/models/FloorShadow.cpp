/*
 * Draws a dark, soft-edged square flat on the shared floor below the model. The spot's texture is
 * made once per shadow. Its size and darkness are worked out anew in each Collect, from the
 * object's current place, so the shadow follows a model that moves or falls.
 */
#include "media/models/FloorShadow.h"

#include "media/models/FloorManager.h"

namespace lumora {

static Image SoftSpot() {
    constexpr int side = 32;
    Image spot(side, side);
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++) {
            // 0 in the middle of the picture, 1 at the middle of each side. The spot is full up to
            // 0.35 and gone at 1, so the square's edges do not show.
            float out = glm::length((glm::vec2(x, y) + 0.5f) / (side / 2.f) - 1.f);
            spot.Pixel(x, y)[3] = uint8_t(255 * std::pow(1 - glm::smoothstep(0.35f, 1.f, out), 1.5f));
        }
    return spot;
}

FloorShadow::FloorShadow(glm::vec3 boundsMin, glm::vec3 boundsMax)
    : middle((boundsMin + boundsMax) / 2.0f), reach(boundsMax - middle) {
    material.blend = Material::Blend::Transparent;
    material.Set("_Texture", Texture::Create(SoftSpot()));
}

void FloorShadow::Collect(const Camera&, DrawList& list) {
    constexpr float darkest = 0.8f, spread = 3.8f;
    const glm::mat4& place = GetObject().WorldMatrix();
    glm::vec3 centre = GetObject().ToWorld(middle), half(0);
    // The box's half size along the world's axes: a model lying on its side casts a shadow of its
    // new width.
    for (int axis = 0; axis < 3; axis++) half = glm::max(half, glm::abs(glm::vec3(place[axis])) * reach[axis]);
    // A model that has sunk into the floor counts as standing on it.
    float floor = FloorManager::The().FloorHeight(), above = std::max(centre.y - half.y - floor, 0.f);
    float width = spread * std::max(half.x, half.z), blurred = width + above / 2;
    // A box without width that touches the floor would divide zero by zero below.
    if (!(width > 0)) return;
    // The darkness falls as the area grows. With a width of 3.8 and the model 3.8 above the floor,
    // the square is 5.7 wide and its alpha 0.8 * (3.8 / 5.7)², about 0.36.
    material.Set("_Colour", Colour(0, 0, 0, darkest * width * width / (blurred * blurred)));
    glm::mat4 lying = glm::translate(glm::mat4(1), {centre.x, floor, centre.z}) * glm::mat4_cast(Euler(90, 0, 0));
    list.push_back({.mesh = Mesh::Quad().get(), .material = &material, .model = glm::scale(lying, glm::vec3(blurred))});
}

} // namespace lumora
