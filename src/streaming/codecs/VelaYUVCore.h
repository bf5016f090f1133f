#pragma once

#include "engine/graphics/Material.h"
#include "engine/graphics/Readback.h"
#include "engine/video/FilmTexture.h"
#include "streaming/codecs/VelaFrameData.h"

#include <functional>
#include <optional>

namespace lumora {

/// Makes pictures for a codec out of textures, on the graphics card. They arrive some frames later.
class VelaYUVEncoder {
public:
    /// Which part of the texture is shown, from 0 to 1, and how far it lies from the middle.
    struct Crop {
        bool flipX = false, flipY = false;
        glm::vec2 scale{1}, offset{0};
    };
    /// Whether no more pictures can be taken, since too many are on their way.
    bool EncodingTexture() const { return readback.Full(); }
    /// The width is a multiple of 8. `plain`: the planes are red, green and blue. With two bytes for each value, what
    /// arrives is twice as wide.
    void Encode(const TexturePtr& texture, glm::ivec2 size, VelaChromaSubsampling subsampling, const Crop& crop,
                bool plain, std::function<void(VelaFrameData)> take);
    /// Call this once a frame.
    void Update() { readback.Update(); }

private:
    Readback readback;
    Material material{"to-planes"};
};

/// Shows decoded pictures in one texture.
class VelaYUVDecoder {
public:
    bool mono = false;
    float deNoise = 0, sharpen = 0;
    /// Hides steps in even areas; changes with time.
    float dither = 2 / 255.0f, ditherTimeScale = 1;

    /// The texture shows the picture until the next one; null when it can't be shown. `limited`: the brightness goes
    /// from 16 to 235, as in captured screens.
    TexturePtr Decode(const VelaFrameData& picture, bool limited = false);

private:
    struct Shown {
        glm::ivec2 size;
        std::vector<glm::ivec2> planes;
        bool limited, smoothed;
        bool operator==(const Shown&) const = default;
    };
    std::optional<Shown> shown;
    std::optional<FilmTexture> planes;
    std::optional<RenderTarget> colours;
    Material material{"live-view"};
};

} // namespace lumora
