#pragma once

#include "hotspots/opened/HotspotMedia.h"
#include "images/ImageView.h"

namespace lumora {

/// The picture of a mark, on a panel beside it with the mark's title and description. One that does not come leaves
/// the words, and why.
class PopupImage : public Component {
public:
    /// Makes it the opener of such marks.
    static void Register();

private:
    void LoadImage(HotspotVR& owner, const std::string& address);
    void Fit(const HotspotVR& owner);
    Ref<ImageView> popupImage;
    glm::vec2 pixels{0};
};

} // namespace lumora
