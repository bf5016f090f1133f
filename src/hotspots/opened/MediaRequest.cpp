/*
 * Gathers what an opener needs to show or play a hotspot's medium, with the settings that all
 * media share. Pan and tilt are read once, here, so later changes to the hotspot don't reach a
 * request that is already made.
 */
#include "hotspots/opened/MediaRequest.h"

#include "engine/base/Texts.h"
#include "foundation/ports/ViewDistances.h"
#include "hotspots/HotspotVR.h"

namespace lumora {

MediaRequest MediaRequest::Of(HotspotVR& hotspot) {
    MediaRequest request{
        hotspot.x_url,
        hotspot,
        fmt::format("media{}_{}_{}", hotspot.x_mode->medium, hotspot.nodeId, hotspot.GetObject().Name()),
        {}};
    // All values are text, so pan, tilt and distance go through WriteNumber. The distance is one
    // value for all media, not the hotspot's own.
    request.SetOptions({{"url", hotspot.hotspotDict["url"]},
                        {"x_url", hotspot.x_url},
                        {"id", hotspot.hotspotId},
                        // Openers find their hotspot by it.
                        {"skin_id", hotspot.hotspotId},
                        {"pan", WriteNumber(hotspot.pan)},
                        {"tilt", WriteNumber(hotspot.tilt)},
                        {"distance", WriteNumber(ViewDistances::mediaTargetDistance)},
                        {"width", "800"},
                        {"height", "800"},
                        {"stretch", "1"},
                        {"rotx", "0"},
                        {"roty", "0"},
                        {"rotz", "0"},
                        {"level", "1"},
                        {"resetafterplay", "1"},
                        {"fadeblack", "0"},
                        {"clickmode", "2"},
                        {"mode", "1"},
                        {"loop", "1"}});
    return request;
}

} // namespace lumora
