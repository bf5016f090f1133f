#pragma once

#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace lumora {

class QuadHandler;

/// Keeps the pictures of the cube that was shown last, so that the way back to it needs no waiting and no connection.
/// Older ones give their room to the cube that loads, and so do those when both cubes together are large.
class TileMemory : public Component, public Singleton<TileMemory> {
public:
    void Awake() override;

    /// Takes over the pictures of a cube that goes. Where it has none, the older ones stay.
    void Remember(const std::vector<QuadHandler*>& tiles);
    /// Null when it is not among them.
    TexturePtr Find(const std::string& address) const;
    /// Puts a picture of the cube that loads on the graphics card.
    TexturePtr Upload(const Image& image);
    void Forget();

private:
    using Pictures = std::unordered_map<std::string, TexturePtr>;
    Pictures last, spare;
    /// Of the last cube and of what has come of the new one.
    size_t bytes = 0;
};

} // namespace lumora
