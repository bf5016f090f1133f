/*
 * Sets the pose of a canvas pivot once a frame, just before rendering. ApplyBeforeRenderPose first
 * turns the pivot with the rig, stops there during a drag or a freeze, and otherwise moves it to
 * the head or lets UpdateCanvasRotation work out its angles. That method finds out whether the
 * canvas has just appeared by comparing elementVisible with the state of rootElement, so clearing
 * elementVisible is enough to have it placed anew. Until Init has set rootElement, it does
 * nothing.
 */
#include "ui/canvases/FollowWithInterval.h"

#include "engine/base/Clock.h"
#include "engine/scene/World.h"
#include "state/skin/SkinEvents.h"
#include "state/tour/NodeObjects.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

using FollowMode = FollowWithInterval::FollowMode;

// Offsets count to the left and up, but the engine's angles to the right and down, hence the
// minus: a head at 30 with an offset of 10 gives 20. In Special mode, and in OnShow once the
// canvas is shown, the angle stays as it was.
static void Follow(float& angle, FollowMode mode, float head, float offset, bool shown) {
    if (mode == FollowMode::World) angle = -offset;
    if (mode == FollowMode::View || (mode == FollowMode::OnShow && shown)) angle = head - offset;
}

FollowMode FollowWithInterval::ModeNamed(std::string_view name) {
    return name == "world" ? FollowMode::World : name == "onshow" ? FollowMode::OnShow : FollowMode::View;
}

void FollowWithInterval::Init(Object& root, const Settings& newSettings) {
    settings = newSettings;
    // Only the first call registers the event; later ones just replace the settings and the root.
    if (!rootElement)
        SkinEvents::RegisterElementEvent(*this, "nodechanged", "followcanvas", [this] { ForceVisible(); });
    rootElement = root;
}

void FollowWithInterval::OnEnable() {
    // The step comes after the head's last pose has been read, and before the first camera draws.
    constexpr int order = 0;
    beforeRender = World::Get().At(
        Stage::Render, [this] { ApplyBeforeRenderPose(); }, order);
    headsetWorn = ControllerButtons::headsetWornEvent.Add([this] { ShowAnew(); });
    headsetCentred = ControllerButtons::headsetCentredEvent.Add([this] { ShowAnew(); });
    ShowAnew();
}

// Ends what OnEnable began, as the three callbacks use this object.
void FollowWithInterval::OnDisable() {
    beforeRender.End();
    headsetWorn.End();
    headsetCentred.End();
}

void FollowWithInterval::ShowAnew() {
    panDragOffset = tiltDragOffset = 0;
    // Makes the next update take a visible canvas for one that has just appeared.
    elementVisible = false;
    // Otherwise a recent hover could freeze the canvas and delay its new placing.
    lastHovered.reset();
}

void FollowWithInterval::TurnWithRig() {
    float heading = NodeObjects::rig ? EulerAngles(NodeObjects::rig->Rotation()).y : 0;
    // The heading is stored even if the function returns below, so a turn that was skipped is not
    // made up for later. A second call in the same frame finds a difference of 0.
    float turned = heading - std::exchange(rigHeading, heading);
    // A laser that drags the canvas turns along by itself.
    if (turned == 0 || !settings.turnsWithRig || !settings.allowRotation || isDragging) return;
    // The angle is changed along with the rotation, so that a mode which keeps its angle does not
    // undo the turn at the next update.
    pan += turned;
    GetObject().SetRotation(Euler(0, turned, 0) * GetObject().Rotation());
}

void FollowWithInterval::OnPointerMove(PointerEvent&) { lastHovered = Time::Now(); }

bool FollowWithInterval::Frozen() const {
    // With the default timeout, a pointer that last moved at 10 seconds holds the canvas until 13.
    return (GazeControl::gazeActive || settings.freezeWhenHovered) && lastHovered &&
           Time::Now() - *lastHovered < freezeTimeout;
}

void FollowWithInterval::ForceVisible() {
    panDragOffset = tiltDragOffset = 0;
    // Called directly, so neither a drag nor a freeze holds this back.
    UpdateCanvasRotation(true);
}

void FollowWithInterval::ApplyBeforeRenderPose() {
    if (std::exchange(lastFrame, Time::Frame()) == Time::Frame()) return;
    TurnWithRig();
    // This test comes after TurnWithRig, so a canvas frozen under a pointer still turns with the
    // rig.
    if (isDragging || Frozen()) return;
    // A viewer who is farther away than this is in the menu: then the canvas stays in the tour.
    constexpr float room = 50;
    if (Camera* camera = Camera::Main(); camera && settings.lockToCameraPosition) {
        glm::vec3 head = camera->GetObject().Position();
        if (glm::distance(head, GetObject().Position()) < room) GetObject().SetPosition(head);
    }
    UpdateCanvasRotation(false);
}

void FollowWithInterval::UpdateCanvasRotation(bool forceVisible) {
    Camera* camera = Camera::Main();
    if (!rootElement || !camera || settings.lockToCameraPosition) return;
    TurnWithRig();
    bool wasVisible = std::exchange(elementVisible, rootElement->ActiveInScene());
    // True only in the update in which the root becomes visible, or when forced.
    bool shown = forceVisible || (elementVisible && !wasVisible);
    if (settings.allowRotation) {
        glm::vec3 head = EulerAngles(camera->GetObject().Rotation());
        Follow(pan, settings.panFollowMode, head.y, settings.panOffset, shown);
        Follow(tilt, settings.tiltFollowMode, head.x, settings.tiltOffset, shown);
        // The roll is read back and kept, since the modes determine only yaw and pitch.
        float roll = EulerAngles(GetObject().Rotation()).z;
        GetObject().SetRotation(Euler(tilt + tiltDragOffset, pan + panDragOffset, roll));
    }
    if (!shown) return;
    GetObject().SetActive(true);
    // Raised last, so that listeners find the canvas active and already turned.
    onShown();
}

} // namespace lumora
