#pragma once

#include "engine/ui/Graphic.h"
#include "images/AnimImageService.h"

namespace lumora {

/// Shows a picture of any kind in its rectangle. An SVG is drawn anew, on a worker, for the size at which it is seen.
class ImageView : public Picture {
public:
    /// Holds the picture until another one is loaded; an animation plays while this is seen. `onLoaded` hears once of
    /// its first frame, or of its failure.
    void Load(ImageRequest request, std::function<void(const ImageResult&)> onLoaded = {});
    /// A failure empties it. While it is empty it draws nothing.
    void Show(const ImageResult& image);
    void Clear();
    /// For one on a dark panel: rounded, and with a light ground where the picture needs it.
    void SetOnPanel();
    /// How large it is on the screen, or in a headset's eye.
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
