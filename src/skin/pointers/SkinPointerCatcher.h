#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"

#include <vector>

namespace lumora {

class SkinElement;

/// Knows which pointers are on an element and which press it. It stands beside every SkinElement, and gets the events
/// of all graphics below that are pointer targets.
class SkinPointerCatcher : public Component,
                           public PointerHover,
                           public PointerPress,
                           public PointerClick,
                           public ClickRelay,
                           public TakesTurns {
public:
    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    /// The nearest element, this one or one around it, that has an action for clicks.
    Object* Clickable() const override;

    // For pointers that reach the element in another way. While a guide locks this device, nothing new can begin.
    void HandleEnter(int pointer, Object* controller);
    void HandleExit(int pointer);
    void HandleDown(int pointer);
    /// "mouseup" is sent to the element under the pointer.
    void HandleUp(int pointer, SkinElement* upTarget);
    void HandleClick(int pointer, glm::vec2 position);

    bool IsHovered() const { return !hovering.empty(); }
    /// Reset when the element is hidden.
    bool pressedByEscape = false;

    /// The laser or hand that came first among those on the element, else among those on its hotspot.
    static Object* GetPrimaryController(const SkinElement& element);

private:
    struct Visit {
        int pointer = 0;
        /// Null for mouse and touch.
        Ref<Object> controller;
    };
    SkinElement& Element() const;
    void DropPointersUnder(const Object* controller);

    /// In the order in which the pointers came.
    std::vector<Visit> hovering;
    std::vector<int> pressing;
    /// Pointers that were on the element when it was hidden: they enter again if it is shown before they have left.
    std::vector<int> pidsToRecheck;
    /// The elements that were counted for this pointer. They must be released even if they were destroyed meanwhile.
    std::vector<Ref<SkinElement>> hovered, pressed;
    Subscription pointerGone;
};

} // namespace lumora
