#pragma once

#include "engine/graphics/Texture.h"

namespace lumora {

/// A picture with four samples for each pixel: in it, the edges of solid things have no stairs, and their thin parts no
/// gaps. It serves all cameras, one after another.
class FineSamples {
public:
    /// Makes room for a picture of this size, and returns OpenGL's name of what to draw into.
    unsigned Begin(glm::ivec2 wanted);
    /// Mixes the samples of each pixel, and returns OpenGL's name of what holds them then. The samples themselves can't
    /// be copied into every kind of target.
    unsigned Mix(glm::ivec2 part);

private:
    glm::ivec2 size{0};
    GlHandle samples, colour, depth;
    std::optional<RenderTarget> mixed;
};

} // namespace lumora
