#pragma once

#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace lumora {

class QuadHandler;

/// Keeps the files of the cube that is shown and of the one before, so that the way back needs no connection. A cube
/// that goes gives its textures to the one that loads: new ones cost more than filling old ones, and scatter the
/// memory.
class TileMemory : public Component, public Singleton<TileMemory> {
public:
    using File = std::shared_ptr<const std::string>;

    void Awake() override;

    /// Of a cube that goes. Where it has no pictures, the older files stay.
    void Remember(const std::vector<QuadHandler*>& tiles);
    /// A texture that still has this picture, as when the next node did not come; else null.
    TexturePtr TakeBack(const std::string& address);
    /// Null when it is not among them.
    File Find(const std::string& address) const;
    /// Puts a picture of the cube that loads on the graphics card, and keeps its file.
    TexturePtr Upload(const std::string& address, File file, const Image& image);
    void Forget();

private:
    using Files = std::unordered_map<std::string, File>;
    struct Spare {
        std::string address;
        TexturePtr texture;
    };
    TexturePtr TakeSpare(const Image& image);

    /// The cube before the last is there until the new one has looked for its own files.
    Files shown, last, beforeLast;
    /// Of the cube that loads, or is shown.
    size_t fileBytes = 0, textureBytes = 0;
    std::vector<Spare> spare;
};

} // namespace lumora
