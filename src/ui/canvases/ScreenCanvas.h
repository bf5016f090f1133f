#pragma once

#include "engine/ui/Canvas.h"

#include <vector>

namespace lumora {

/// A canvas for what only a flat screen has. An edition may do without all of these; while a headset runs, only a
/// desktop keeps them in its window.
class ScreenCanvas : public Component {
public:
    /// `order` is one of Look::ScreenOrder.
    static Rectangle& Create(std::string name, int order, Object* parent = nullptr);

    void Update() override;

    /// They are neither seen nor met outside the menu.
    std::vector<Ref<CanvasGroup>> menuOnlyCanvasGroups;
};

} // namespace lumora
