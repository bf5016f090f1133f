#pragma once

#include "engine/ui/Canvas.h"
#include "foundation/ports/ViewDistances.h"
#include "ui/canvases/LazyFollowRotation.h"

namespace lumora {

/// A canvas for panels, wherever the viewer is: over a flat screen, or before the eyes in a headset, where it follows
/// when the head has turned away. Panels in its middle are in the middle of the view. It lies over everything that a
/// tour shows; `order` is one of Look::ScreenOrder.
class PanelCanvas : public Component {
public:
    /// The canvas's distance in a headset in metres, and the size of a unit there.
    static constexpr float distance = 2, unitSize = ViewDistances::headsetUnit * distance;
    /// The canvas's size in a headset, and on a screen of the usual shape unless `reference` is set.
    static constexpr glm::vec2 usualSize{1280, 720};
    /// The width of an upright screen in units: what a panel is wide there, with its margins.
    static constexpr float usualUprightWidth = 768;

    static Rectangle& Create(std::string name, int order, Object* parent = nullptr);
    /// Adds a rectangle for a plain ground that fills the whole view. In a headset this needs a canvas that is locked
    /// to the head.
    static Rectangle& AddCover(std::string name, Rectangle& canvas);
    /// Moves the cover from just before the eyes to behind the viewer's hands, or back.
    static void PutBehindHands(Rectangle& cover, bool behind);

    void OnEnable() override;
    void LateUpdate() override;
    void OnDisable() override { beforeRender.End(); }

    /// Brings the canvas before the eyes at once, for a panel that opens.
    void Recentre();
    /// Gives any canvas over the screen the scale of panels: for canvases that are no PanelCanvas. Call this each
    /// frame.
    static void FitScreen(Canvas& canvas, glm::vec2 reference = usualSize, float uprightWidth = usualUprightWidth);
    /// Makes the canvas follow every movement of the head, for things that cover the view.
    void LockToHead();
    /// Whether the canvas is before the eyes now, instead of lying over the screen.
    bool InWorld() const { return standsInWorld; }
    /// The height on the canvas, in units above its middle, that a headset shows this many degrees above the eyes.
    float HeightAt(float degrees) const;

    /// The number of units that are visible on a screen of the usual size or shape; fewer make panels larger. In a
    /// small window fewer are visible, since letters must stay readable.
    glm::vec2 reference = usualSize;
    /// The width of an upright screen in units; 0: the whole reference is visible in every window. A narrow window with
    /// the shape of a phone shows fewer, so that letters stay readable there too.
    float uprightWidth = usualUprightWidth;
    /// On: the canvas stays on the screen while a headset runs.
    bool screenOnly = false;
    LazyFollowRotation rotationFollow{.useLerp = true, .followX = false, .followZ = false};

private:
    void FollowHead();
    void Place();

    Subscription beforeRender;
    bool standsInWorld = false, arrives = false, catchingUp = false;
    float degreesBelow = 5;
    /// The canvas's direction from the viewer, and where the eyes were when it came. Both are relative to the rig, so
    /// that the canvas moves and turns with it.
    glm::quat heading{1, 0, 0, 0};
    glm::vec3 eyes{0};
};

} // namespace lumora
