#include "media/overlays/ImageFunctions.h"

#include "state/tour/NodeObjects.h"

namespace lumora {

ImageFunctions::ImageFunctions(std::string id, std::string linkedOverlayName, Graphic& picture)
    : id(std::move(id)), linkedOverlayName(std::move(linkedOverlayName)), picture(picture) {
    picture.SetTint({1, 1, 1, 0});
}

void ImageFunctions::HoverBothEyes(bool hovered) {
    for (auto* image : NodeObjects::All<ImageFunctions>())
        if (image == this || image->GetObject().Name() == linkedOverlayName) image->SetHovered(hovered);
}

void ImageFunctions::SetHovered(bool hovered) {
    constexpr float fadeSpeed = 0.5f;
    float from = picture->Tint().a, to = hovered;
    Tween::Float(*this, "alpha", from, to, {.seconds = fadeSpeed * std::abs(to - from), .ease = Ease::Linear},
                 [this](float alpha) {
                     picture->SetTint({1, 1, 1, alpha});
                 });
}

void ImageFunctions::HoverThoseNamedBy(std::string_view hotspotId, bool hovered) {
    constexpr std::string_view marker = "_showonhover:";
    size_t at = hotspotId.find(marker);
    if (at == hotspotId.npos) return;
    std::string_view rest = hotspotId.substr(at + marker.size()), target = rest.substr(0, rest.find('_', 1));
    for (auto* image : NodeObjects::All<ImageFunctions>())
        if (!target.empty() && image->id.find(target) != image->id.npos) image->SetHovered(hovered);
}

} // namespace lumora
