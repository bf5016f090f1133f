#pragma once

#include "engine/pointers/Pointer.h"
#include "media/maps/MapView.h"

#include <map>

namespace lumora {

/// Lets pointers move the view beside it: one drags it, two pinch it, the wheel and a double click zoom it. Presses and
/// clicks still reach the listeners above and below.
class MapInputForwarder : public Component, public PointerDrag, public PointerScroll, public PointerHover {
public:
    /// The change of the zoom for a notch of the wheel.
    static constexpr float zoomSpeed = 0.5f;

    void OnPotentialDrag(PointerEvent& event) override;
    void OnBeginDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEndDrag(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerScroll(PointerEvent& event) override;
    void OnDisable() override { grips.clear(); }

private:
    /// The point where a pointer was pressed, or to which it has dragged the map.
    struct Grip {
        glm::vec2 point;
        bool dragging = false;
    };
    struct Press {
        int pointer;
        glm::vec2 point;
        double time;
    };
    /// Empty outside the view, and for the right mouse button.
    std::optional<glm::vec2> GetLocalPosition(const PointerEvent& event) const;
    const Grip* OtherGrip(int pointer) const;
    bool IsSecondPress(const Press& press) const;

    std::map<int, Grip> grips;
    std::optional<Press> lastPress;
};

} // namespace lumora
