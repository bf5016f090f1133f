#pragma once

#include "engine/base/Event.h"
#include "engine/pointers/Pointer.h"
#include "xr/pointing/ClickTarget.h"

#include <vector>

namespace lumora {

class SkinElement;

/// Knows which pointers are on one element and which press it. It stands beside every SkinElement, and hears of all the
/// graphics below that are pointer targets.
class SkinPointerCatcher : public Component,
                           public PointerHover,
                           public PointerPress,
                           public PointerClick,
                           public ClickRelay {
public:
    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    /// The nearest element, this one or one around it, that does something on a click.
    Object* Clickable() const override;

    // The same for pointers that reach the element in another way. A guide's lock refuses all that begins something.
    void HandleEnter(int pointer, Object* controller);
    void HandleExit(int pointer);
    void HandleDown(int pointer);
    /// "mouseup" goes to what the pointer is on now.
    void HandleUp(int pointer, SkinElement* upTarget);
    void HandleClick(int pointer, glm::vec2 position);

    bool IsHovered() const { return !hovering.empty(); }
    /// Until it is hidden.
    bool pressedByEscape = false;

    /// The laser or hand that came first of those that are on the element, else of those on its hotspot.
    static Object* GetPrimaryController(const SkinElement& element);

private:
    struct Visit {
        int pointer = 0;
        /// None for mouse and touch.
        Ref<Object> controller;
    };
    SkinElement& Element() const;
    void DropPointersUnder(const Object* controller);

    /// In the order of their coming.
    std::vector<Visit> hovering;
    std::vector<int> pressing;
    /// Those that were on it when it was hidden: they come in again if it is back before they were told.
    std::vector<int> pidsToRecheck;
    /// Whom it has counted, and has to release even when it is destroyed by then.
    std::vector<Ref<SkinElement>> hovered, pressed;
    Subscription pointerGone;
};

} // namespace lumora
