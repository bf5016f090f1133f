#pragma once

#include "engine/video/PictureDecoder.h"

#include <memory>
#include <vector>

namespace lumora {

/// How much colour is kept beside the brightness. Settings contain these numbers. The last three have two bytes for
/// each value: no codec here takes them, only receivers of plain pictures.
enum class VelaChromaSubsampling {
    Subsampling444 = 0,
    Subsampling420 = 2,
    Gray = 3,
    Subsampling44416 = 10,
    Subsampling42016 = 12,
    Gray16 = 13
};
/// The same subsampling with one byte for each value.
constexpr VelaChromaSubsampling InBytes(VelaChromaSubsampling subsampling) {
    return VelaChromaSubsampling(int(subsampling) % 10);
}

/// A picture on its way between a camera, a codec and a screen: brightness and two differences of colour, a byte each
/// from 0 to 255, top row first. A grey one has the first plane alone. Copies share the pixels, which stay as they are.
struct VelaFrameData {
    using Plane = FilmFrame::Plane;

    /// Makes empty planes in one block of memory, to which `fill` writes.
    VelaFrameData(glm::ivec2 size, VelaChromaSubsampling subsampling, std::vector<uint8_t*>* fill);
    /// Uses pixels that are stored elsewhere, and stay there as long as `owner` is held.
    VelaFrameData(std::vector<Plane> planes, std::shared_ptr<const void> owner)
        : planes(std::move(planes)), owner(std::move(owner)) {}

    glm::ivec2 Size() const { return {planes[0].width, planes[0].height}; }
    /// Follows from the sizes of the planes.
    VelaChromaSubsampling Subsampling() const;

    std::vector<Plane> planes;
    std::shared_ptr<const void> owner;
};

/// The sizes of a picture's planes.
std::vector<glm::ivec2> PlaneSizes(glm::ivec2 size, VelaChromaSubsampling subsampling);

} // namespace lumora
