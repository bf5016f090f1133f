#pragma once

#include "engine/ui/Rectangle.h"

namespace lumora {

/// The background of a menu: ink above the horizon and deep below, over the screen or all around the viewer. It shows
/// while its parent does.
class MenuGround : public Component {
public:
    /// Makes the background behind everything that is added to `parent` later. `parent` is on a PanelCanvas.
    static MenuGround& Create(Rectangle& parent);
    /// Objects that an edition has put into the menu's place in the world. The background does not hide them.
    static inline Ref<Object> scenery;

    void OnEnable() override { Follow(); }
    void LateUpdate() override { Follow(); }
    void OnDisable() override;
    void OnDestroy() override;

private:
    void Follow();
    Ref<Object> screen, room;
};

} // namespace lumora
