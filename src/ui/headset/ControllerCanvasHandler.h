#pragma once

#include "engine/ui/Canvas.h"
#include "xr/devices/CameraRig.h"
#include "xr/devices/ControllerButtons.h"

#include <limits>

namespace lumora {

/// Carries a canvas on the controller like a tablet. A push of the stick leaves it in the room as a large screen where
/// the laser pointed; a pull takes it back.
class ControllerCanvasHandler : public Component, public Singleton<ControllerCanvasHandler> {
public:
    /// Makes the handler with an empty canvas, on which panels are built.
    static ControllerCanvasHandler& Build(const CameraRig& rig);
    void Awake() override { Claim(*this); }
    void Start() override;
    void Update() override;

    void CanvasToController();
    void CanvasToWorld();
    /// Moves the canvas to the active pointer, if that is held in a hand.
    void CheckForController();
    bool ControllerFound() const { return bool(controller); }
    bool LockedToWorld() const { return lockedToWorld; }

    Ref<CanvasGroup> panelsCanvas;
    /// The canvas's place relative to the controller's tip, on the controller and in the room, in millimetres and
    /// degrees.
    glm::vec3 controllerOffsetPos{0, 50, 150}, controllerOffsetRot{60, 0, 0};
    static constexpr glm::vec3 screenPos{0, 0, 2000};
    static constexpr float screenScale = 4;

private:
    void GetControllerOffset();
    void ControllerRemoved();
    void ChangeLockPosition(ControllerButtons::SwipeDirection direction);
    void MoveCanvas(glm::vec3 place, const glm::quat& rotation, float scale, float seconds) const;
    void UpdatePanelsHolder() const;

    Ref<Object> controller;
    bool lockedToWorld = false, menuActive = true;
    double lastSwipe = -std::numeric_limits<double>::infinity();
};

} // namespace lumora
