#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointers.h"
#include "foundation/values/Record.h"

#include <array>
#include <string>

namespace lumora {

class MeshPointerHandler;
class PolygonMesh;

/// An area of the picture that lights up and can be clicked; its object stands where the viewer does. What a pointer
/// does with it also reaches the shapes that lie behind it.
class PolygonHandler : public Component {
public:
    enum class Mode {
        Disable = -1,  ///< unseen, and pointers go through it
        Hidden,        ///< unseen unless the keys select it, but it answers
        Visible,       ///< always seen
        Interactive,   ///< seen under the pointer
        InteractiveAll ///< seen while any area of this mode is under the pointer
    };

    void OnEnable() override;
    void OnDisable() override;

    /// Builds it from a hotspot's values and its node's style. Once. When its corners are of no use the user is told,
    /// and this object is destroyed.
    void CreatePoly(const Record& values, const std::string& nodeId);
    std::string polygonId;

    Mode GetMode() const { return mode; }
    void SetMode(Mode newMode, bool isTemp);
    /// Back to the last one that was not temporary.
    void ResetMode();

    /// After a change of the three below.
    void UpdateColors();
    Colour backgroundColor{0}, outlineColor{0};
    float outlineThickness = 0;

    /// It is under the pointer until all that have entered have left again.
    void HandleEnter();
    void HandleExit();
    bool IsHovered() const { return hoverCount > 0; }
    void SetPropagateEvents(bool on);

    /// Each pointer is told by itself.
    Event<> OnHoverEnter, OnHoverExit, OnPointerDown, OnPointerUp, OnClicked, OnDoubleClicked;
    /// What the pointer did that one of these tells of.
    PointerEvent Cause() const;
    /// The first pointer has come, or the last one has gone.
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
    /// Those that it has entered, and has to leave again.
    Behind hoveredBehind;
};

} // namespace lumora
