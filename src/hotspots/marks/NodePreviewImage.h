#pragma once

#include "hotspots/marks/HotspotMark.h"
#include "images/ImageView.h"

namespace lumora {

/// A look at the node that a mark leads to: a round one in the mark's place that grows under the pointer, or a card
/// above it while a pointer is there.
class NodePreviewImage : public Component {
public:
    /// Nothing where the tour has no such picture.
    static void AddTo(HotspotVR& hotspot, HotspotMark& mark);

private:
    void ShowSphere();
    void LoadCard();
    void ShowCard(bool shown);

    Ref<HotspotMark> mark;
    Ref<Rectangle> card;
    Ref<ImageView> picture;
    std::string previewUrl;
    /// Of a cube's face, the middle.
    bool cropped = false, hovered = false;
};

} // namespace lumora
