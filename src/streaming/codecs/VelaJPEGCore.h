#pragma once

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
    /// None for what is damaged, huge or of another kind.
    static std::optional<VelaFrameData> Decode(std::string_view jpeg);
    /// The size from the first frame header, without decoding anything.
    static std::optional<glm::ivec2> TryGetJPEGSize(std::string_view jpeg);
};

} // namespace lumora
