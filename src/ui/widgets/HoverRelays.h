#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"

namespace lumora {

// Components that tell what pointers do on their object and on everything below it.

/// For an object without any shape to point at: it gets a cube of a metre.
void GiveShape(Object& object);

/// Knows whether any pointer is there.
class HoverCounter : public Component, public PointerHover {
public:
    void OnDisable() override { pointers.clear(); }
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    bool IsHovered() const { return !pointers.empty(); }

protected:
    /// The first one has come, or the last one has left.
    virtual void OnHover(bool hovered) = 0;

private:
    std::vector<int> pointers;
};

/// Tells once when the last pointer has been away for a while: time for controls to leave.
class AutoHideCanvas : public HoverCounter {
public:
    float delayBeforeAction = 5;
    Event<> onInactivity;

private:
    void OnHover(bool hovered) override;
    RoutineHandle timer;
};

/// Tells in each frame that a pointer is there, and when it comes and goes: to keep a time-out from running out.
class HoverTimeout : public HoverCounter {
public:
    void Update() override;
    Event<> hoverEvent;

private:
    void OnHover(bool) override { hoverEvent(); }
};

/// For a screen that plays while it is pointed at. Silent without `clickOnFocus`.
class ScreenResponder : public HoverCounter {
public:
    bool clickOnFocus = false;
    Event<> screenOver, screenOut;

private:
    void OnHover(bool hovered) override;
};

} // namespace lumora
