#include "skin/types/PictureFit.h"

#include "engine/base/Texts.h"

namespace lumora {

PictureFit::Scaling PictureFit::ScalingNamed(std::string_view name) {
    static constexpr std::pair<std::string_view, Scaling> names[] = {{"none", Scaling::None},
                                                                     {"min", Scaling::Min},
                                                                     {"max", Scaling::Max},
                                                                     {"horizontal", Scaling::Horizontal},
                                                                     {"vertical", Scaling::Vertical}};
    for (auto& [known, scaling] : names)
        if (EqualsIgnoringCase(known, name)) return scaling;
    return Scaling::Fill;
}

static float ScaleToFit(PictureFit::Scaling scaling, glm::vec2 toFill) {
    using enum PictureFit::Scaling;
    switch (scaling) {
    case Min: return std::min(toFill.x, toFill.y);
    case Max: return std::max(toFill.x, toFill.y);
    case Horizontal: return toFill.x;
    case Vertical: return toFill.y;
    default: return 1;
    }
}

void PictureFit::Apply(Rectangle& place, glm::vec2 own, glm::vec2 room) const {
    glm::vec2 size = room = glm::max(room, 0.f);
    if (scaling != Scaling::Fill && own.x > 0 && own.y > 0) {
        float scale = ScaleToFit(scaling, room / own);
        size = own * (enlarges ? scale : std::min(scale, 1.f));
    }
    int cell = alignment >= 0 && alignment <= 8 ? alignment : 4;
    glm::vec2 side(cell % 3 - 1, 1 - cell / 3);
    place.Pin({0.5f, 0.5f}, side * (room - size) / 2.f, size);
}

} // namespace lumora
