/*
 * Shows what AnimImageService delivers, and redraws an SVG while its size on the screen changes.
 * Load passes each result to Show, which sets the texture and, for an SVG, starts KeepSharp. That
 * routine measures with PixelsSeen, draws through SvgPicture and shares the textures in its
 * `drawn` map with other views.
 */
#include "images/ImageView.h"

#include "engine/scene/Pace.h"
#include "foundation/edition/Customization.h"
#include "images/SvgPicture.h"

namespace lumora {

namespace {

constexpr float panelRadius = 12;

} // namespace

void ImageView::Load(ImageRequest request, std::function<void(const ImageResult&)> onLoaded) {
    request.isVisible = [this] { return ActiveAndEnabled(); };
    handle = AnimImageService::Load(std::move(request), [this, onLoaded](const ImageResult& image) mutable {
        if (IsDestroyed()) return;
        Show(image);
        // The callback is taken out before it is called, so later frames of an animation don't
        // report again.
        if (auto tell = std::exchange(onLoaded, nullptr)) tell(image);
    });
}

void ImageView::Show(const ImageResult& image) {
    needsLightGround = image.needsLightGround;
    if (image.texture != GetTexture()) SetTexture(image.texture);
    // Returns only if there was no SVG before and there is none now. The same SVG shown again goes
    // on, since its first texture may just have replaced the sharp one.
    if (std::exchange(svg, image.svg) == image.svg && !svg) return;
    sharpening.Stop();
    if (svg && ActiveAndEnabled()) sharpening = StartRoutine(KeepSharp());
}

void ImageView::Clear() {
    handle.End();
    Show({});
}

void ImageView::SetOnPanel() {
    onPanel = true;
    SetRadius(panelRadius);
}

void ImageView::OnEnable() {
    Picture::OnEnable();
    sharpening.Stop();
    if (svg) sharpening = StartRoutine(KeepSharp());
}

void ImageView::Paint(CanvasPainter& painter) {
    if (!GetTexture()) return;
    if (onPanel && needsLightGround) {
        constexpr float margin = 8;
        Rect place = Place().Local();
        painter.AddBox({place.min - margin, place.size + 2 * margin}, glm::vec4(panelRadius), Tint());
    }
    Picture::Paint(painter);
}

glm::vec2 ImageView::PixelsSeen() const {
    auto corners = Place().WorldCorners();
    glm::vec2 size(glm::distance(corners[0], corners[3]), glm::distance(corners[0], corners[1]));
    Canvas* canvas = Canvas::Of(GetObject());
    Camera* camera = Camera::Main();
    if (!canvas || !camera || canvas->Outermost().GetKind() == Canvas::Kind::Screen) return size;
    // In the world the picture stands at an angle to the screen's pixels, and needs more pixels of its own.
    float distance = std::max(glm::distance(camera->GetObject().Position(), GetObject().Position()), 0.01f);
    const Camera& seer = camera->mirrors ? *camera->mirrors : *camera;
    float pixelsAtOne = seer.PixelSize().y / seer.Window().size.y;
    // Size shrinks with distance: one metre seen from two metres, at 1000 pixels per metre at
    // distance one, gives 500 pixels, before the edition's factor of 1 to 2.
    return size / distance * pixelsAtOne *
           std::clamp(Customization::Get().appSkinSettings.svgResolutionFactor, 1.f, 2.f);
}

Routine ImageView::KeepSharp() {
    constexpr double pause = 0.3;
    constexpr float largest = 2048;
    for (int drawnSide = 0;; co_await Seconds(pause)) {
        co_await AnyFrame();
        glm::vec2 own = svg->Size(), scale = PixelsSeen() / own;
        float seen = std::max(scale.x, scale.y) * std::max(own.x, own.y);
        // Written as a negation so that a NaN is skipped too.
        if (!(seen >= 1)) continue;
        int side = int(std::round(std::min(seen, largest)));
        // Small changes are not worth a drawing: one of 500 pixels is kept while between about 350
        // and 550 are needed.
        if (side <= drawnSide * 1.1f && side >= drawnSide * 0.7f) continue;
        drawnSide = side;
        TexturePtr texture = svg->drawn[side].lock();
        if (!texture) {
            auto image = co_await svg->Draw(side);
            if (!image) co_return;
            // Another view may have made this size while the worker was drawing.
            texture = svg->drawn[side].lock();
            if (!texture) svg->drawn[side] = texture = Texture::Create(*image);
        }
        SetTexture(std::move(texture));
    }
}

} // namespace lumora
