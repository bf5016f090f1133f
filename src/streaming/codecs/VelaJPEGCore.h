#pragma once

#include "engine/graphics/Texture.h"
#include "streaming/codecs/VelaFrameData.h"

#include <optional>
#include <string>

namespace lumora {

enum class VelaMediaCompressionMode { OptimizeForLatency = 0, OptimizeForSize = 1 };

/// Pictures as JPEG, which keep their brightness and colours apart on the way. Any thread.
class VelaJPEGCore {
public:
    /// `quality` from 1 to 100.
    static std::string Encode(const VelaFrameData& picture, int quality, VelaMediaCompressionMode mode);
    /// Empty when the data are damaged, too large or no JPEG.
    static std::optional<VelaFrameData> Decode(std::string_view jpeg);
    /// Encodes a whole texture in a single call. It waits for the graphics card, on the main thread. Throws when there
    /// is no picture.
    static std::string VelaEncodeToJPEG(const TexturePtr& texture, int quality);
    /// The size from the first frame header, without decoding anything.
    static std::optional<glm::ivec2> TryGetJPEGSize(std::string_view jpeg);
};

} // namespace lumora
