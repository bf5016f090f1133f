#pragma once

#include "engine/scene/Object.h"
#include "hotspots/opened/MediaRequest.h"

namespace lumora {

class AudioManager;

/// Opens the media of marks, and shows those that stand in nodes. Everything that it makes ends with the node.
class MediaHandler {
public:
    static void Register(AudioManager& sounds);

    // The openers of `HotspotModes`: null where the same medium is open already, or was opened a moment ago.
    /// A point's picture opens beside it, an area's over the whole view.
    static Object* OpenImage(HotspotVR& owner, MediaRequest request);
    static Object* OpenVideo(HotspotVR& owner, MediaRequest request);
    static Object* OpenPdf(HotspotVR& owner, MediaRequest request);
    static Object* OpenAudio(HotspotVR& owner, MediaRequest request);
};

} // namespace lumora
