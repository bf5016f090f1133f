#pragma once

#include "engine/graphics/Texture.h"

#include <functional>
#include <memory>
#include <vector>

namespace lumora {

/// Fetches pictures from the graphics card without ever waiting for it: what is drawn in one frame is there in a later
/// one.
class Readback {
public:
    /// How many pictures can be under way, or still be held, at a time.
    static constexpr size_t most = 8;
    /// Four bytes a pixel, bottom row first. Any thread may read them; they stay for as long as somebody holds them.
    using Pixels = std::shared_ptr<const uint8_t>;

    Readback();
    ~Readback();
    bool Full() const;
    /// The target to draw the next picture into; null while all are in use.
    RenderTarget* Next(glm::ivec2 size);
    /// Call this once the picture is drawn: Update calls `take` when its pixels are there.
    void Fetch(std::function<void(Pixels)> take);
    /// Call this once a frame, and once more right after Fetch: some cards have the pixels at once.
    void Update();

private:
    struct Slot;
    std::vector<std::shared_ptr<Slot>> slots;
    std::shared_ptr<Slot> next;
};

} // namespace lumora
