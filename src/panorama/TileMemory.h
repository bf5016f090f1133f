#pragma once

#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace lumora {

class QuadHandler;

/// Keeps the pictures of the cube that was shown last, so that the way back to it needs no waiting and no connection.
/// Those of the cube before it give their room to the one that loads.
class TileMemory : public Component, public Singleton<TileMemory> {
public:
    void Awake() override;

    /// Takes over the pictures of a cube that goes. Where it has none, the older ones stay.
    void Remember(const std::vector<QuadHandler*>& tiles);
    /// Null when it is not among them.
    TexturePtr Find(const std::string& address) const;
    /// Puts a new picture on the graphics card.
    TexturePtr Upload(const Image& image);
    void Forget();

private:
    using Pictures = std::unordered_map<std::string, TexturePtr>;
    Pictures last, beforeLast;
};

} // namespace lumora
