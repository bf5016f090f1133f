#pragma once

#include "hotspots/opened/HotspotMedia.h"

namespace lumora {

class AudioManager;

/// Opens the media of marks, and shows those that stand in nodes. Everything that it makes ends with the node.
class MediaHandler {
public:
    static void Register(AudioManager& sounds);

    /// Null when the same picture is open already, or was opened a moment ago.
    static Object* OpenImage(const MediaRequest& request);
    static Object* OpenVideo(const MediaRequest& request);
    static Object* OpenPdf(const MediaRequest& request);
    static Object* OpenAudio(const MediaRequest& request);
};

} // namespace lumora
