#pragma once

#include "hotspots/opened/HotspotMedia.h"

namespace lumora {

class AudioManager;

/// Opens what marks lead to, and shows what stands in nodes. What it makes ends with the node.
class MediaHandler {
public:
    static void Register(AudioManager& sounds);

    /// Null where the same one is open already, or was opened a moment ago.
    static Object* OpenImage(const MediaRequest& request);
    static Object* OpenVideo(const MediaRequest& request);
    static Object* OpenPdf(const MediaRequest& request);
    static Object* OpenAudio(const MediaRequest& request);
};

} // namespace lumora
