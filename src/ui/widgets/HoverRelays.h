#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"

namespace lumora {

// Components that report what pointers do on their object and on everything below it.

/// Knows whether any pointer is on its object.
class HoverCounter : public Component, public PointerHover {
public:
    void OnDisable() override { pointers.clear(); }
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    bool IsHovered() const { return !pointers.empty(); }

protected:
    /// Called when the first pointer has come, and when the last one has left.
    virtual void OnHover(bool hovered) = 0;

private:
    std::vector<int> pointers;
};

/// Reports once when the last pointer has been away for a while: then controls may disappear.
class AutoHideCanvas : public HoverCounter {
public:
    float delayBeforeAction = 5;
    Event<> onInactivity;

private:
    void OnHover(bool hovered) override;
    RoutineHandle timer;
};

/// Reports in each frame that a pointer is there, and when it comes and goes, so that a time-out does not run out.
class HoverTimeout : public HoverCounter {
public:
    void Update() override;
    Event<> hoverEvent;

private:
    void OnHover(bool) override { hoverEvent(); }
};

/// For a screen that plays while a pointer is on it. Reports nothing without `clickOnFocus`.
class ScreenResponder : public HoverCounter {
public:
    bool clickOnFocus = false;
    Event<> screenOver, screenOut;

private:
    void OnHover(bool hovered) override;
};

} // namespace lumora
