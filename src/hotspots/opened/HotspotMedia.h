#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <functional>
#include <string>

namespace lumora {

class HotspotVR;

/// A point's picture opens beside the mark, that of an area over the whole view.
enum class MediaKind { PopupImage, Image, Video, Pdf, Audio, Web };

/// A medium that a hotspot wants to be shown or played.
struct MediaRequest {
    std::string address;
    /// The name for the object that shows the medium: the same on every device.
    std::string objectName;
    /// How to show the medium, by the keys that a tour's own media have: "pan", "distance", "loop".
    Record options;
};

/// The table of openers for the media of hotspots. For a kind without an opener, the hotspot shows its title and
/// description.
class HotspotMedia {
public:
    /// Returns the object that shows or plays the medium, or null. The medium is open for as long as that object lives,
    /// and is closed by destroying it. The opener raises `EventManager::onMediaShown` when the medium has come, or has
    /// failed.
    using Opener = std::function<Object*(HotspotVR& owner, const MediaRequest& request)>;
    /// An empty function removes the opener for that kind.
    static void SetOpener(MediaKind kind, Opener opener);
    static bool CanOpen(MediaKind kind);

    /// The kind of medium to which a hotspot leads; empty when there is none.
    static std::optional<MediaKind> KindOf(const HotspotVR& hotspot);
    static Object* Open(MediaKind kind, HotspotVR& owner);
};

} // namespace lumora
