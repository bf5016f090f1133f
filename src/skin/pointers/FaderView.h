#pragma once

#include "engine/ui/Graphic.h"

namespace lumora {

class SkinElement;

/// A headset's eye's view of a fader: all that lies behind it, blurred if its style asks for that, and its colour over
/// it. Pointers on this view act on the fader.
class FaderView : public Component, public PointerHover, public PointerPress, public PointerClick, public TakesTurns {
public:
    static void Create(SkinElement& fader, Camera& eye, Object& parent);
    /// Call this each frame.
    void Show(int order);

    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;

private:
    Ref<SkinElement> fader;
    Ref<Plate> colour;
};

} // namespace lumora
