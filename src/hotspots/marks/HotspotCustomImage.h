#pragma once

#include "hotspots/marks/HotspotMark.h"
#include "images/ImageView.h"

namespace lumora {

/// Shows an author's own picture instead of a mark's disc, once it has come. Beside "icon.png", "assets/icon-hover.png"
/// shows under the pointer, and "assets/icon-gazer.png" fills while the viewer looks at the mark.
class HotspotCustomImage : public Component {
public:
    /// Does nothing for a hotspot that names no picture.
    static void AddTo(HotspotVR& hotspot, HotspotMark& mark);
    void LateUpdate() override;
    /// The picture's size in the units of its mark; zero until it has come.
    glm::vec2 Size() const { return normal->GetTexture() ? mark->Disc().Size() : glm::vec2(0); }

private:
    void Init(const HotspotVR& hotspot);
    ImageView& AddVariant(const char* name);
    void LoadVariants();
    void ShowState(bool hovered);

    Ref<HotspotMark> mark;
    Ref<Rectangle> holder;
    Ref<ImageView> normal, hover;
    MaterialPtr gazeDial;
    std::string customImageUrl;
    /// `use3D`: the picture spans `imageFov` of the panorama and grows with the zoom; others keep their size.
    bool use3D = false, imageHovered = false, askedForVariants = false;
    glm::vec2 size{0};
    float imageFov = 0;
};

} // namespace lumora
