#pragma once

#include "engine/base/Workers.h"
#include "hotspots/marks/HotspotMark.h"
#include "images/ImageView.h"

namespace lumora {

/// A preview of the node to which a mark leads: a round picture instead of the mark that grows under the pointer, or a
/// card above the mark while a pointer is there.
class NodePreviewImage : public Component {
public:
    /// Does nothing when the tour has no such picture.
    static void AddTo(HotspotVR& hotspot, HotspotMark& mark);
    void Update() override;

private:
    void TellOfFailure(const Failure& failure);
    void ShowSphere();
    void Grow(bool large);
    void LoadCard();
    void ShowCard(bool shown);

    Ref<HotspotMark> mark;
    Ref<Rectangle> ball, card;
    Ref<Object> selected;
    Ref<ImageView> picture;
    Address previewUrl;
    /// Whether its file is missing.
    Pending<JobResult<bool>> search;
    /// `cropped`: only the middle of a cube's face is shown. `told`: its author has heard that there is no picture.
    bool cropped = false, hovered = false, told = false;
};

} // namespace lumora
