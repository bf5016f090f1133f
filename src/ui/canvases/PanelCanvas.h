#pragma once

#include "engine/ui/Canvas.h"
#include "foundation/ports/ViewDistances.h"
#include "ui/canvases/LazyFollowRotation.h"

namespace lumora {

/// A canvas for panels, wherever the viewer is: over a flat screen, or standing before the eyes in a headset, where it
/// follows when the head has turned away. Panels in its middle are in the middle of the view. It lies over everything
/// that a tour shows; `order` is one of Look::ScreenOrder.
class PanelCanvas : public Component {
public:
    /// In a headset: metres away, and metres for each unit.
    static constexpr float distance = 2, unitSize = ViewDistances::headsetUnit * distance;
    /// Its units in a headset, and on a screen of the usual shape unless `reference` is set.
    static constexpr glm::vec2 usualSize{1280, 720};

    static Rectangle& Create(std::string name, int order, Object* parent = nullptr);
    /// A place for a plain ground that fills the whole view, in a headset too once its canvas is locked to the head.
    static Rectangle& AddCover(std::string name, Rectangle& canvas);

    void OnEnable() override;
    void LateUpdate() override;
    void OnDisable() override { beforeRender.End(); }

    /// Before the eyes at once: for a panel that opens.
    void Recentre();
    /// Makes it go along with every move of the head: for what covers the view.
    void LockToHead();
    /// Whether it stands before the eyes now, instead of lying over the screen.
    bool InWorld() const { return standsInWorld; }
    /// How many units above its middle something stands that a headset shows so many degrees above the eyes.
    float HeightAt(float degrees) const;

    /// On a screen, so many units are in view at least; fewer make panels larger.
    glm::vec2 reference = usualSize;
    /// An upright one is exactly so many wide instead, unless it is 0.
    float uprightWidth = 0;
    /// It stays on the screen while a headset runs.
    bool screenOnly = false;
    LazyFollowRotation rotationFollow{.useLerp = true, .followX = false, .followZ = false};

private:
    void FitScreen();
    void FollowHead();
    void Place();

    Subscription beforeRender;
    bool standsInWorld = false, arrives = false, catchingUp = false;
    float degreesBelow = 5;
    /// Whither from the viewer, and where he stood when it came: in the rig, so that it goes and turns with the rig.
    glm::quat heading{1, 0, 0, 0};
    glm::vec3 eyes{0};
};

} // namespace lumora
