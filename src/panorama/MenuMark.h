#pragma once

#include "hotspots/HotspotVR.h"

namespace lumora {

/// The mark at the viewer's feet that opens the menu. It is there where the tour asks for it, in a phone's viewer, and
/// in a headset while the viewer points with bare hands or by looking, and so has no button for the menu. It belongs to
/// the player: a tour can neither name nor hide it, and it is not one of a place's marks.
class MenuMark : public Component {
public:
    void Update() override;
    static bool Is(const HotspotVR& hotspot) { return hotspot.hotspotId == id; }

private:
    static constexpr const char* id = "MenuHotspot";
    static bool IsWanted();
    static HotspotVR& Create();
    void StayBeforeViewer() const;

    Ref<HotspotVR> mark;
};

} // namespace lumora
