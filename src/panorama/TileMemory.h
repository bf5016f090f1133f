#pragma once

#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace lumora {

class QuadHandler;

/// Keeps the pictures of the cube that was shown last, so that the way back to it needs no waiting and no connection.
/// Older ones give their textures to the cube that loads, and so do those when both cubes together are large: new
/// textures cost more than filling old ones, and scatter the memory.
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
    void GiveUp(Pictures& pictures);
    TexturePtr TakeSpare(const Image& image);
    bool OverBudget() const;

    /// The cube before the last is there until the new one has looked for its own pictures.
    Pictures last, beforeLast;
    std::vector<TexturePtr> spare;
    /// For the cube that loads, or is shown.
    size_t uploadedBytes = 0;
};

} // namespace lumora
