#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <functional>
#include <string>

namespace lumora {

/// A picture or film that stands in a node, and which of its halves an eye sees.
struct MediaPlace {
    /// The object's name, and the name of the copy for the other eye, which plays along.
    std::string name, linkedName;
    /// The values from the tour's file.
    Record record;
    /// In metres, straight ahead.
    float distance = 0;
    /// Media with a higher order lie over others.
    int order = 0;
    /// The part to show of a picture that holds both eyes side by side.
    enum Half { Whole, Left, Right } half = Whole;
};

/// The functions that show such media. An empty function leaves them out.
struct NodeMedia {
    /// Makes an object with its medium `distance` ahead of the origin, and starts the medium. The node loader turns the
    /// object to its place and destroys it with the node.
    static inline std::function<Object*(const MediaPlace&)> showImage, showVideo;
    /// Plays a film all around the viewer instead of the cube, until the panorama is reset.
    static inline std::function<void(const std::string& address, const Record& node)> showPanoramaVideo;
};

} // namespace lumora
