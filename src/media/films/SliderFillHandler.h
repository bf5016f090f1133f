#pragma once

#include "ui/widgets/VRSlider.h"

namespace lumora {

/// The time line of a film: what has been played and what has come, and on a plate above it the time under the
/// pointer. Pressing, dragging, looking and the arrow keys seek.
class SliderFillHandler : public VRSlider {
public:
    static SliderFillHandler& Build(Rectangle& parent);

    void OnDisable() override;
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;

    /// Parts of the whole. While it is held, its head stays with the pointer.
    void Show(float played, float loaded);
    bool IsHeld() const { return held; }
    /// The words for a place on it.
    std::function<std::string(float fraction)> timeAt;

    /// Where it was let go, here or on another device.
    void SliderClicked(float fraction) { onSeek(fraction, true); }
    /// Its seeks are repeated on the other devices of a guided session.
    bool sendToRemote = false;

    /// Not exact while it is dragged.
    Event<float /*fraction*/, bool /*exact*/> onSeek;
    Event<bool> onHeld;

private:
    void Settle();
    void LetGo();

    Ref<Rectangle> loadedPart, tip;
    Ref<Label> tipText;
    bool held = false;
};

} // namespace lumora
