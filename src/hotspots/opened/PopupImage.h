#pragma once

#include "hotspots/opened/MediaRequest.h"
#include "images/ImageView.h"

#include <optional>

namespace lumora {

/// The picture of a mark, on a panel beside it with the mark's title and description. When the picture can't be loaded,
/// the text remains, with the reason.
class PopupImage : public Component {
public:
    static Object& Open(HotspotVR& owner, const MediaRequest& request);

private:
    void Build(HotspotVR& owner);
    void LoadImage();
    void Fit(const HotspotVR& owner);
    void SetSize(glm::vec2 size);

    Record options;
    /// The picture's address in the tour's present language.
    std::optional<Address> address;
    Ref<Rectangle> room, closeButton;
    Ref<ImageView> popupImage;
    glm::vec2 pixels{0};
};

} // namespace lumora
