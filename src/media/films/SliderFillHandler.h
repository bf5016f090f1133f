#pragma once

#include "ui/widgets/VRSlider.h"

namespace lumora {

/// The time line of a film. It shows what has been played and loaded, and on a plate above it the time under the
/// pointer. Pressing, dragging, looking and the arrow keys move through the film.
class SliderFillHandler : public VRSlider {
public:
    static SliderFillHandler& Build(Rectangle& parent);

    void OnDisable() override;
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;

    /// `played` and `loaded` are parts of the whole. While the line is held, its head stays with the pointer.
    void Show(float played, float loaded);
    bool IsHeld() const { return held; }
    /// Gives the text for a place on the line.
    std::function<std::string(float fraction)> timeAt;

    /// Called when the line was let go at this place, here or on another device.
    void SliderClicked(float fraction) { onSeek(fraction, true); }
    /// On: moves on the line are repeated on the other devices of a guided session.
    bool sendToRemote = false;

    /// `exact` is false while the line is being dragged.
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
