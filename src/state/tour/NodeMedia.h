#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <functional>
#include <string>

namespace lumora {

/// A picture or film that stands in a node: what it is, and how one eye or both see it.
struct MediaPlace {
    /// The object's name; and that of the other eye's copy, which plays along.
    std::string name, linkedName;
    /// As the tour tells it.
    Record record;
    /// Metres, straight ahead.
    float distance = 0;
    /// Those with a higher one lie over it.
    int order = 0;
    /// Which part of a picture that holds both eyes side by side.
    enum Half { Whole, Left, Right } half = Whole;
};

/// Who shows such media. An empty entry leaves them out.
struct NodeMedia {
    /// Makes the object, with its medium `distance` ahead of the origin, and starts it; the node loader turns it to its
    /// place and destroys it with the node.
    static inline std::function<Object*(const MediaPlace&)> showImage, showVideo;
    /// Plays a film all around the viewer instead of the cube, until the panorama is reset.
    static inline std::function<void(const std::string& address, const Record& node)> showPanoramaVideo;
};

} // namespace lumora
