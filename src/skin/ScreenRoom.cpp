#include "skin/ScreenRoom.h"

#include "engine/graphics/Display.h"
#include "engine/ui/Graphic.h"
#include "skin/SkinGlobals.h"

namespace lumora {

static Rect OnScreen(const Rectangle& place) {
    auto corners = place.WorldCorners();
    glm::vec2 min = corners[0], max = min;
    for (glm::vec2 corner : corners) {
        min = glm::min(min, corner);
        max = glm::max(max, corner);
    }
    return {min, max - min};
}

void ScreenRoom::Add(Rectangle& control) {
    std::erase_if(controls, [](auto& old) { return !old; });
    controls.emplace_back(control);
}

ScreenRoom::ScreenRoom(const Rectangle& control) {
    TakeSkin();
    for (auto& earlier : controls) {
        if (earlier == &control) break;
        if (earlier && earlier->GetObject().ActiveInScene()) taken.push_back(OnScreen(*earlier));
    }
}

void ScreenRoom::TakeSkin() {
    float halfScreen = float(Display::Size().x) * float(Display::Size().y) / 2;
    auto& holder = SkinGlobals::WorldCanvasHolder;
    if (!holder) return;
    for (Graphic* graphic : holder->GetAllBelow<Graphic>()) {
        Rect part = OnScreen(graphic->Place());
        float area = part.size.x * part.size.y;
        if (graphic->Enabled() && area > 0 && area < halfScreen) taken.push_back(part);
    }
}

bool ScreenRoom::IsFree(const Rectangle& screen, const Rect& place) const {
    constexpr float gap = 4;
    glm::vec2 min = screen.GetObject().ToWorld({place.min - gap, 0});
    glm::vec2 max = screen.GetObject().ToWorld({place.Max() + gap, 0});
    return std::ranges::none_of(taken, [&](const Rect& other) {
        return glm::all(glm::lessThan(other.min, max)) && glm::all(glm::lessThan(min, other.Max()));
    });
}

} // namespace lumora
