#pragma once

#include <string>

namespace lumora {

class HotspotVR;
class Object;
class Record;

/// Functions for all hotspots of the present node.
class HotspotTools {
public:
    /// Whether a hotspot can lead anywhere here: its place may be missing, and the edition may allow no web pages.
    static bool IsWanted(const Record& hotspot);
    /// Whether all marks of a node wait until a script shows them.
    static bool AllWait(const std::string& nodeId);
    /// Closes other hotspots if the edition wants only one open at a time. They are clicked, so their scripts run and
    /// other devices follow.
    static void CloseOpenHotspots(const HotspotVR* exceptThisOne = nullptr);
    /// The panel that lies in front of all that hotspots have opened; null when none is open.
    static const Object* ForemostPanel();
    /// Closes all hotspots in any edition, for the way back.
    static void CloseAll();
};

} // namespace lumora
