#include "skin/SkinCover.h"

#include "engine/graphics/Display.h"
#include "engine/ui/Graphic.h"
#include "skin/SkinGlobals.h"

namespace lumora {

std::vector<Rect> CoveredBySkin() {
    std::vector<Rect> covered;
    float halfScreen = float(Display::Size().x) * float(Display::Size().y) / 2;
    if (auto& holder = SkinGlobals::WorldCanvasHolder) {
        for (Graphic* graphic : holder->GetAllBelow<Graphic>()) {
            auto corners = graphic->Place().WorldCorners();
            glm::vec2 min = corners[0], max = min;
            for (glm::vec2 corner : corners) {
                min = glm::min(min, corner);
                max = glm::max(max, corner);
            }
            float area = (max.x - min.x) * (max.y - min.y);
            if (graphic->Enabled() && area > 0 && area < halfScreen) covered.push_back({min, max - min});
        }
    }
    return covered;
}

bool IsFree(const std::vector<Rect>& covered, const Rectangle& screen, const Rect& place) {
    constexpr float gap = 4;
    glm::vec2 min = screen.GetObject().ToWorld({place.min - gap, 0});
    glm::vec2 max = screen.GetObject().ToWorld({place.Max() + gap, 0});
    return std::ranges::none_of(covered, [&](const Rect& other) {
        return glm::all(glm::lessThan(other.min, max)) && glm::all(glm::lessThan(min, other.Max()));
    });
}

} // namespace lumora
