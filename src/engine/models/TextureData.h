#pragma once

#include "engine/graphics/Texture.h"

#include <stop_token>

namespace lumora {

/// A texture as the graphics card holds it, made beside the frame.
struct TextureData {
    std::string name;
    int width = 0, height = 0;
    Texture::Format format = Texture::Format::Colour;
    bool hasMipmaps = true;
    /// The texture's levels, from the largest down. Empty: there is no picture.
    std::string bytes;

    /// Makes the texture with all its smaller copies. Any thread; after a stop the texture is incomplete.
    static TextureData From(Image image, bool compress, std::stop_token stop = {});

    bool IsCompressed() const { return format == Texture::Format::BC1 || format == Texture::Format::BC3; }
    int LevelCount() const;
    glm::ivec2 SizeOf(int level) const { return glm::max(glm::ivec2(width, height) >> level, 1); }
    /// Whether there are as many bytes as size and format need.
    bool IsWhole() const;
};

} // namespace lumora
