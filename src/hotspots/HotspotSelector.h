#pragma once

#include "hotspots/HotspotVR.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

class HotspotMark;
class Rectangle;

/// Makes a hotspot's object with everything visible of it in its child "Visual". The caller then fills in its data,
/// places it, and calls Init.
using HotspotTemplate = std::function<HotspotVR&(const std::string& name, Object& parent)>;
using HotspotDress = std::function<void(HotspotMark& mark)>;

/// Knows how each kind of hotspot looks.
class HotspotSelector {
public:
    /// The look follows from what a click does, unless the hotspot's skin id has a look of its own. Pass `Arrow` to ask
    /// for an arrow; only hotspots that lead to a node can be one.
    static HotspotTemplate GetHotspotTemplate(const Record& hotspotData, HotspotType hotspotType);
    /// Makes the object a hotspot without a look of its own, which opens things as an area does. The caller then calls
    /// Init.
    static HotspotVR& MakeUnseen(const Record& hotspotData, const std::string& nodeId, Object& object);
    /// Makes a hotspot for a row in the description of another one.
    static HotspotVR& CreateNested(const Record& hotspotData, const std::string& name, Rectangle& parent);

    /// Sets an edition's own look for a skin id, as it is written in the tour. The function changes the usual mark.
    static void SetHotspot(std::string_view skinId, HotspotDress dress);
    static void ClearHotspotList();
    /// Sets the look for modes with `takesDefaultLook`; an empty function brings back the usual mark.
    static void SetDefaultHotspot(HotspotDress dress);
};

} // namespace lumora
