#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <functional>
#include <string>

namespace lumora {

class HotspotVR;

/// A point's picture opens beside it, an area's over the whole view.
enum class MediaKind { PopupImage, Image, Video, Pdf, Audio, Web };

/// What a hotspot wants to have shown or played.
struct MediaRequest {
    std::string address;
    /// For the object that shows it: the same on every device.
    std::string objectName;
    /// Where and how, by the keys that a tour's own media have: "pan", "distance", "loop".
    Record options;
};

/// Who opens what hotspots lead to. For a kind that nobody opens, the hotspot shows its title and description.
class HotspotMedia {
public:
    /// Answers with the object that shows or plays it, or null. It is open for as long as that object lives, and is
    /// closed by destroying it. It tells by `EventManager::onMediaShown` when its medium has come, or has failed.
    using Opener = std::function<Object*(HotspotVR& owner, const MediaRequest& request)>;
    /// None: nobody opens that kind any more.
    static void SetOpener(MediaKind kind, Opener opener);
    static bool CanOpen(MediaKind kind);

    /// None for a hotspot that leads to no medium.
    static std::optional<MediaKind> KindOf(const HotspotVR& hotspot);
    static Object* Open(MediaKind kind, HotspotVR& owner);
};

} // namespace lumora
