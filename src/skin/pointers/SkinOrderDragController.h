#pragma once

#include "engine/pointers/Pointer.h"

#include <optional>

namespace lumora {

/// Lets the user drag a clone along its row or column, past its neighbours. The new order is that of the objects.
class SkinOrderDragController : public Component, public PointerDrag {
public:
    void OnDisable() override;
    void OnPotentialDrag(PointerEvent& event) override;
    void OnBeginDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEndDrag(PointerEvent& event) override;

private:
    std::optional<glm::vec2> PlaceInParent(const PointerEvent& event) const;
    /// False when its middle has passed no neighbour's.
    bool CheckSwap(int axis);
    void Reflow();

    /// The pointer that drags; a second one does not.
    std::optional<int> dragger;
    std::optional<glm::vec2> lastLocalPointer;
};

} // namespace lumora
