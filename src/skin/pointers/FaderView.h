#pragma once

#include "engine/ui/Graphic.h"

#include <memory>
#include <optional>

namespace lumora {

class SkinElement;

/// What one eye sees of a fader: the blurred panorama where its style asks for that, and its colour over it. What
/// pointers do with the colour, they do with the fader.
class FaderView : public Component, public PointerHover, public PointerPress, public PointerClick {
public:
    static void Create(SkinElement& fader, Camera& eye, bool withColour, Object& parent);
    /// Each frame.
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
