#pragma once

#include "engine/ui/Rectangle.h"

namespace lumora {

/// What lies behind a menu: ink above the horizon and deep below, over the screen or all around the viewer. It shows
/// while its parent does.
class MenuGround : public Component {
public:
    /// Behind all that is then put onto `parent`, which lies on a PanelCanvas.
    static MenuGround& Create(Rectangle& parent);
    /// What an edition has put into the menu's place of the world: the ground leaves it to be seen.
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
