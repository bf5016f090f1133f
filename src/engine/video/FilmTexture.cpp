#include "engine/video/FilmTexture.h"

#include "engine/graphics/Renderer.h"

#include <GLES3/gl3.h>

namespace lumora {

/// The distance from the colours to the opacity, in parts of the upright picture.
static glm::vec2 PackedOpacityAt(VideoPlayer::AlphaPacking packing) {
    using enum VideoPlayer::AlphaPacking;
    return {packing == LeftRight ? 0.5f : 0, packing == TopBottom ? 0.5f : 0};
}

glm::ivec2 FilmTexture::Shape::Seen(glm::ivec2 stored) const {
    glm::vec2 seen(stored.x * pixelShape, stored.y);
    if (quarterTurns % 2) std::swap(seen.x, seen.y);
    return glm::max(glm::ivec2(glm::round(seen * (1.0f - PackedOpacityAt(packing)))), 1);
}

FilmTexture::FilmTexture(const FilmFrame& first, const Shape& shape)
    : shape(shape), size(shape.Seen({first.planes[0].width, first.planes[0].height})),
      toColour(first.toColour.begin(), first.toColour.end()) {
    for (const FilmFrame::Plane& plane : first.planes)
        planes.push_back(Texture::Create(plane.width, plane.height, Texture::Format::OneChannel));
    GivePlanes(conversion);
    if (planes.size() > 3) conversion.Set("_Opacity", planes[3]);
    float angle = glm::radians(90.0f * shape.quarterTurns);
    glm::vec2 opacity = PackedOpacityAt(shape.packing);
    conversion.Set("_Layout", glm::vec4(opacity, std::round(std::cos(angle)), std::round(std::sin(angle))));
}

void FilmTexture::Show(const FilmFrame& frame) {
    if (!planes[0]->Handle()) return;
    for (size_t i = 0; i < planes.size(); i++) {
        const FilmFrame::Plane& plane = frame.planes[i];
        glPixelStorei(GL_UNPACK_ROW_LENGTH, plane.stride);
        planes[i]->Update(0, 0, plane.width, plane.height, plane.bytes);
    }
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    if (colours) Renderer::Blit(nullptr, *colours, conversion);
}

const TexturePtr& FilmTexture::Colours() {
    if (!colours) Renderer::Blit(nullptr, colours.emplace(size.x, size.y, false), conversion);
    return colours->Picture();
}

void FilmTexture::GivePlanes(Material& material) const {
    material.Set("_Light", planes[0]);
    material.Set("_Blue", planes[1]);
    material.Set("_Red", planes[2]);
    material.Set("_ToColour", toColour);
}

} // namespace lumora
