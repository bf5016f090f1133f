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
    /// So many are on their way at a time, or still held.
    static constexpr size_t most = 8;
    /// Four bytes a pixel, bottom row first. Any thread may read them; they stay for as long as somebody holds them.
    using Pixels = std::shared_ptr<const uint8_t>;

    Readback();
    ~Readback();
    bool Full() const;
    /// What to draw into next; null while it is full.
    RenderTarget* Next(glm::ivec2 size);
    /// Once that is drawn: `take` is called by Update when its pixels are there.
    void Fetch(std::function<void(Pixels)> take);
    /// Once a frame; also at once after Fetch, for cards that are as quick.
    void Update();

private:
    struct Slot;
    std::vector<std::shared_ptr<Slot>> slots;
    std::shared_ptr<Slot> next;
};

} // namespace lumora
