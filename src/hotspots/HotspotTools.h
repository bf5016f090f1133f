#pragma once

namespace lumora {

class HotspotVR;

/// Functions for all hotspots of the present node.
class HotspotTools {
public:
    /// Closes other hotspots if the edition wants only one open at a time. They are clicked, so their scripts run and
    /// other devices follow.
    static void CloseOpenHotspots(const HotspotVR* exceptThisOne = nullptr);
    static bool AnyOpen();
    /// Closes all hotspots in any edition, for the way back.
    static void CloseAll();
};

} // namespace lumora
