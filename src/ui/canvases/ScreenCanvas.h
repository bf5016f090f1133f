#pragma once

#include "engine/ui/Canvas.h"
#include "foundation/edition/SettingsClass.h"

#include <vector>

namespace lumora {

/// A canvas for things that only a flat screen has. An edition may switch all of these off. While a headset runs, only
/// a desktop keeps them in its window.
class ScreenCanvas : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    /// `order` is one of Look::ScreenOrder.
    static Rectangle& Create(std::string name, int order, Object* parent = nullptr);

    void Update() override;

    SETTING(std::vector<Ref<Object>>, menuOnlyCanvasGroups, {},
            "objects that are neither seen nor met outside the menu");
};

} // namespace lumora
