#pragma once

#include "engine/ui/Graphic.h"

#include <memory>
#include <optional>

namespace lumora {

class SkinElement;

/// An eye's view of a fader: the blurred panorama if its style asks for that, and its colour over it. Pointers on this
/// view act on the fader.
class FaderView : public Component, public PointerHover, public PointerPress, public PointerClick {
public:
    static void Create(SkinElement& fader, Camera& eye, bool withColour, Object& parent);
    /// Call this each frame.
    void Show(int order);

    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;

private:
    void AddBlur(Camera& eye);
    void RenderBlur(const Camera& eye);

    Ref<SkinElement> fader;
    Ref<Plate> colour;
    Ref<Picture> blurred;
    Ref<Camera> sceneCamera;
    std::unique_ptr<RenderTarget> between;
    std::optional<Material> blurMaterial;
};

} // namespace lumora
