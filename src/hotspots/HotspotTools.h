#pragma once

namespace lumora {

class HotspotVR;

/// What concerns all hotspots of the node that is shown.
class HotspotTools {
public:
    /// Where the edition wants one at a time. They are clicked, so their scripts run and other devices follow.
    static void CloseOpenHotspots(const HotspotVR* exceptThisOne = nullptr);
    static bool AnyOpen();
    /// In any edition: the way back.
    static void CloseAll();
};

} // namespace lumora
