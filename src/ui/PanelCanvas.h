#pragma once

#include "engine/ui/Canvas.h"
#include "ui/LazyFollowRotation.h"

namespace lumora {

/// A canvas for panels, wherever the viewer is: over a flat screen, or standing before the eyes in a headset, where it
/// follows when the head has turned away. Panels in its middle are in the middle of the view.
class PanelCanvas : public Component {
public:
    static Rectangle& Create(std::string name, int order, Object* parent = nullptr);

    void Start() override;
    void LateUpdate() override;

    /// Before the eyes at once: for a panel that opens.
    void Recentre();

    /// Whether the viewer wears a headset now.
    static inline bool inHeadset = false;
    /// Units on a screen of the usual shape; a smaller number makes panels larger.
    glm::vec2 reference{1280, 720};
    LazyFollowRotation rotationFollow{.useLerp = true, .followX = false, .followZ = false};

private:
    void FitScreen();
    void Place();
    bool standsInWorld = false;
    /// Whither from the viewer, and where he stood when it came: from the rig, so that it goes where the rig goes.
    glm::quat heading{1, 0, 0, 0};
    glm::vec3 eyes{0};
};

} // namespace lumora
