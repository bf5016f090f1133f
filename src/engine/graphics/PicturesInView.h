#pragma once

#include "engine/graphics/Texture.h"

#include <algorithm>
#include <vector>

namespace lumora {

/// Knows which pictures on canvases somebody can see, so that an animation rests where nobody looks.
class PicturesInView {
public:
    /// Whether a canvas shows this picture, but lay outside every view in the last frame.
    static bool Misses(const Texture& picture) {
        return std::ranges::count(outside, picture.Version()) > 0 && std::ranges::count(seen, picture.Version()) == 0;
    }

    // These functions are for the renderer.
    static void BeginFrame() { seen.clear(), outside.clear(); }
    /// Nobody sees any of them.
    static void HideAll() { outside.insert(outside.end(), seen.begin(), seen.end()), seen.clear(); }
    static void Add(const Texture& picture, bool inView) { (inView ? seen : outside).push_back(picture.Version()); }

private:
    static inline std::vector<uint64_t> seen, outside;
};

} // namespace lumora
