#pragma once

#include "engine/ui/Graphic.h"
#include "images/AnimImageService.h"

namespace lumora {

/// Shows a picture of any kind in its rectangle. An SVG is drawn anew, on a worker, for the size at which it is seen.
class ImageView : public Picture {
public:
    /// Shows a picture until another one is loaded; an animation plays while this is visible. `onLoaded` is called
    /// once, with the first frame or the failure.
    void Load(ImageRequest request, std::function<void(const ImageResult&)> onLoaded = {});
    /// A failure empties the view. An empty view draws nothing.
    void Show(const ImageResult& image);
    void Clear();
    /// For a picture on a dark panel: gives it round corners, and a light ground if it needs one.
    void SetOnPanel();
    /// The size in pixels on the screen, or in a headset's eye.
    glm::vec2 PixelsSeen() const;

    void OnEnable() override;
    void OnDestroy() override { handle.End(); }
    void Paint(CanvasPainter& painter) override;

private:
    Routine KeepSharp();

    AnimImageHandle handle;
    std::shared_ptr<SvgPicture> svg;
    RoutineHandle sharpening;
    bool onPanel = false, needsLightGround = false;
};

} // namespace lumora
