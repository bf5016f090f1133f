#pragma once

#include "hotspots/HotspotVR.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

class HotspotMark;
class Rectangle;

/// Makes a hotspot's object with all that is seen of it, in its child "Visual". Its creator then says what it knows,
/// places it, and calls Init.
using HotspotTemplate = std::function<HotspotVR&(const std::string& name, Object& parent)>;
using HotspotDress = std::function<void(HotspotMark& mark)>;

/// Knows how each kind of hotspot looks.
class HotspotSelector {
public:
    /// By what a click on it does, unless its skin id has a look of its own. Arrows are asked for; only hotspots that
    /// lead to a node can be one.
    static HotspotTemplate GetHotspotTemplate(const Record& hotspotData, HotspotType hotspotType);
    /// A hotspot as it stands in the description of another one.
    static HotspotVR& CreateNested(const Record& hotspotData, const std::string& name, Rectangle& parent);

    /// An edition's own look for one skin id, as it is written in the tour: it dresses the usual mark.
    static void SetHotspot(std::string_view skinId, HotspotDress dress);
    static void ClearHotspotList();
    /// The same for what has no sign of its own; none: the usual mark again.
    static void SetDefaultHotspot(HotspotDress dress);
};

} // namespace lumora
