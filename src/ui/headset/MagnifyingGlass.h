#pragma once

#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "xr/devices/CameraRig.h"

namespace lumora {

/// A lens that magnifies the things behind it, the interface included: on the laser, before the eyes, or beside the
/// mouse. The grip or M opens it; stick, + and - zoom; the first button or F freezes its picture, and P pins it.
/// Whatever opens closes it.
class MagnifyingGlass : public Component, public Singleton<MagnifyingGlass> {
public:
    /// Does nothing when the edition or the user wants no lens.
    static void Build(const CameraRig& rig);
    explicit MagnifyingGlass(CameraRig rig) : rig(std::move(rig)) {}
    void Awake() override;
    void Update() override;
    void OnDisable() override;

    void Toggle() { active ? Deactivate() : Activate(); }
    void Activate();
    /// The lens stays active while it fades.
    void Deactivate();
    void ToggleFreeze();
    void TogglePin() { pinned = active && !pinned; }
    /// In degrees; fewer degrees magnify more.
    void AdjustZoom(float deltaFov);

    bool IsActive() const { return active; }
    bool IsFrozen() const { return frozen; }
    bool IsPinned() const { return pinned; }
    /// The lens magnifies like a view of 90 degrees that is narrowed to this angle.
    float CurrentFov() const { return currentFov; }
    float CurrentMagnification() const { return 90 / currentFov; }

    /// The pixels of the lens's picture, at each side.
    static constexpr int pictureSize = 512;
    /// Which part of a plane fills the lens, from 0 to 1; it may reach beyond the edges. None when the lens shows
    /// nothing of the plane.
    std::optional<Rect> PartOf(const Rectangle& plane) const;

    Event<> onActivated, onDeactivated;
    Event<float> onZoomChanged, onMagnificationChanged;

private:
    static constexpr float minFov = 5, maxFov = 60, defaultFov = 30;
    void ReadKeys();
    void BuildDisplay();
    void ShowZoom();
    void Place();
    void LookThroughLens(glm::vec3 way);
    glm::vec3 PlaceOfLens(const Camera& viewer) const;
    void Release();

    const CameraRig rig;
    bool active = false, frozen = false, pinned = false;
    float currentFov = defaultFov;
    Ref<Camera> camera;
    /// What is in the middle of the lens, one metre ahead of its camera.
    glm::vec2 sight{0};
    Ref<Object> display;
    Ref<CanvasGroup> fading, labelFading;
    Ref<Plate> border;
    Ref<Label> zoomLabel;
    RoutineHandle labelLeaves;
    Subscription placing;
};

} // namespace lumora
