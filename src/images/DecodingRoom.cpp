#include "images/DecodingRoom.h"

#include "engine/graphics/Image.h"

namespace lumora {

static constexpr size_t wholeRoom = 192 << 20, smallestShare = wholeRoom / 16;

DecodingRoom::DecodingRoom(std::string_view file) : bytes(smallestShare) {
    try {
        // Room for the picture, and as much again for the decoder.
        glm::dvec2 size = ReadImageSize(file);
        bytes = size_t(std::clamp(8 * size.x * size.y, double(smallestShare), double(wholeRoom)));
    } catch (const std::runtime_error&) {
        // The decoder will report the reason.
    }
}

DecodingRoom::~DecodingRoom() {
    if (!entered) return;
    taken -= bytes;
    decoded++;
    inUse--;
}

bool DecodingRoom::TryEnter() {
    if (!entered && taken + bytes <= wholeRoom) {
        entered = true;
        taken += bytes;
        inUse++;
    }
    return entered;
}

} // namespace lumora
