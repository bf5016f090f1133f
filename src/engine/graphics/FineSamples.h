#pragma once

#include "engine/graphics/Texture.h"

namespace lumora {

/// A picture with four samples for each pixel: in it, the edges of solid things have no stairs, and their thin parts no
/// gaps. It serves all cameras. Parts of several cameras' pictures can wait in it side by side, to be drawn in one
/// pass.
class FineSamples {
public:
    /// Makes room for a part of a picture, and returns the pixel at which it begins here. May finish those that wait.
    glm::ivec2 Add(unsigned picture, glm::ivec2 first, glm::ivec2 partSize);
    bool HasParts() const { return !parts.empty(); }
    /// Mixes the samples of each pixel, and puts all parts into their pictures.
    void Finish();

    /// OpenGL's name of what to draw into.
    unsigned Framebuffer() const { return samples.Name(); }
    /// Mixes the samples of each pixel up to this one, and returns OpenGL's name of what holds them then. The samples
    /// themselves can't be copied into every kind of target.
    unsigned Mix(glm::ivec2 end);

private:
    void Grow(glm::ivec2 wanted);

    struct Part {
        unsigned picture;
        /// Where it begins in its picture, and here.
        glm::ivec2 first, place, size;
    };
    std::vector<Part> parts;
    glm::ivec2 size{0};
    GlHandle samples, colour, depth;
    std::optional<RenderTarget> mixed;
};

} // namespace lumora
