#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <initializer_list>
#include <string>

namespace lumora {

class HotspotVR;

/// A medium that a hotspot wants to be shown or played.
struct MediaRequest {
    /// With what all media have in common; openers add what theirs needs.
    static MediaRequest Of(HotspotVR& hotspot);

    std::string address;
    /// Beside which mark a picture opens: the hotspot's own, unless that is hidden.
    Ref<HotspotVR> mark;
    /// The name for the object that shows the medium: the same on every device.
    std::string objectName;
    /// How to show the medium, by the keys that a tour's own media have: "pan", "distance", "loop".
    Record options;
    void SetOptions(std::initializer_list<std::pair<std::string_view, std::string>> values) {
        for (auto& [key, value] : values) options.Set(key, value);
    }
};

} // namespace lumora
