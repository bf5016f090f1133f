#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointers.h"
#include "foundation/values/Record.h"

#include <array>
#include <string>

namespace lumora {

class MeshPointerHandler;
class PolygonMesh;

/// An area of the picture that lights up and can be clicked. Its object stands where the viewer does. Pointers that
/// touch the area also reach the shapes behind it.
class PolygonHandler : public Component {
public:
    enum class Mode {
        Disable = -1,  ///< invisible, and pointers go through it
        Hidden,        ///< invisible unless selected by keys, but it can be clicked
        Visible,       ///< always visible
        Interactive,   ///< visible under the pointer
        InteractiveAll ///< visible while any area of this mode is under the pointer
    };

    void OnEnable() override;
    void OnDisable() override;

    /// Builds the area from a hotspot's values and its node's style. Call this once. When the corners are unusable, the
    /// user is told and this object is destroyed.
    void CreatePoly(const Record& values, const std::string& nodeId);
    std::string polygonId;

    Mode GetMode() const { return mode; }
    void SetMode(Mode newMode, bool isTemp);
    /// Returns to the last mode that was not temporary.
    void ResetMode();

    /// Call this after a change of the three fields below.
    void UpdateColors();
    Colour backgroundColor{0}, outlineColor{0};
    float outlineThickness = 0;

    /// The area counts as hovered until every pointer that has entered has left again.
    void HandleEnter();
    void HandleExit();
    bool IsHovered() const { return hoverCount > 0; }
    void SetPropagateEvents(bool on);

    /// Raised for each pointer.
    Event<> OnHoverEnter, OnHoverExit, OnPointerDown, OnPointerUp, OnClicked, OnDoubleClicked;
    /// The pointer event that caused the last of these events.
    PointerEvent Cause() const;
    /// Raised when the first pointer has come, and when the last one has gone.
    Event<bool> onHoverChanged;
    Event<Mode> OnModeChanged;

private:
    /// The shapes along a ray, nearest first.
    using Behind = std::array<Ref<Object>, 32>;
    using Send = bool (Pointers::*)(Object&, PointerEvent);

    void ReadStyle(const Record& values, const std::string& nodeId);
    void Listen(MeshPointerHandler& pointer);
    static void UpdateVisibility();

    Behind FindBehind() const;
    void Propagate(const Behind& targets, Send send) const;
    void RaiseAndPropagate(const Event<>& own, Send send);
    void PropagateHoverExit();

    Ref<PolygonMesh> polygonMesh;
    Ref<MeshPointerHandler> pointerSource;
    Mode mode = Mode::Visible, modeOriginal = Mode::Visible;
    int hoverCount = 0;
    bool propagateEvents = true;
    /// The shapes behind that were entered, and must be left again.
    Behind hoveredBehind;
};

} // namespace lumora
