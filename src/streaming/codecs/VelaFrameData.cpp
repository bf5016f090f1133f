/*
 * Lays out the planes of a picture and recognises the subsampling again from their number and
 * widths.
 */
#include "streaming/codecs/VelaFrameData.h"

namespace lumora {

std::vector<glm::ivec2> PlaneSizes(glm::ivec2 size, VelaChromaSubsampling subsampling) {
    if (subsampling == VelaChromaSubsampling::Gray) return {size};
    // Odd sizes round up, so that the last column and row keep a colour: 5 by 3 gives 3 by 2.
    glm::ivec2 colour = subsampling == VelaChromaSubsampling::Subsampling420 ? (size + 1) / 2 : size;
    return {size, colour, colour};
}

// The planes lie one after another without gaps, and their bytes are not initialised. The pointers
// added to `fill` are valid only while some copy holds `owner`.
VelaFrameData::VelaFrameData(glm::ivec2 size, VelaChromaSubsampling subsampling, std::vector<uint8_t*>* fill) {
    size_t bytes = 0;
    std::vector<glm::ivec2> sizes = PlaneSizes(size, subsampling);
    for (glm::ivec2 plane : sizes) bytes += size_t(plane.x) * plane.y;
    std::shared_ptr<uint8_t[]> pixels(new uint8_t[bytes]);
    uint8_t* next = pixels.get();
    for (glm::ivec2 plane : sizes) {
        planes.push_back({next, plane.x, plane.y, plane.x});
        fill->push_back(next);
        next += size_t(plane.x) * plane.y;
    }
    owner = std::move(pixels);
}

VelaChromaSubsampling VelaFrameData::Subsampling() const {
    if (planes.size() < 3) return VelaChromaSubsampling::Gray;
    return planes[1].width < planes[0].width ? VelaChromaSubsampling::Subsampling420
                                             : VelaChromaSubsampling::Subsampling444;
}

} // namespace lumora
