#pragma once

#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace lumora {

class QuadHandler;

/// Keeps the files of the present cube and of the one before, so that the way back needs no connection. A cube that is
/// removed leaves its textures to the next one: new textures cost more than filling old ones, and fragment the memory.
class TileMemory : public Component, public Singleton<TileMemory> {
public:
    using File = std::shared_ptr<const std::string>;

    void Awake() override;

    /// Takes over the files and textures of a cube that is removed. If it has no pictures, the older files stay.
    void Remember(const std::vector<QuadHandler*>& tiles);
    /// A texture that still holds this picture, which happens when the next node could not be loaded; else null.
    TexturePtr TakeBack(const std::string& address);
    /// The kept file for this address, or null.
    File Find(const std::string& address) const;
    /// Puts a picture of the new cube on the graphics card, and keeps its file.
    TexturePtr Upload(const std::string& address, File file, const Image& image);
    void Forget();

private:
    using Files = std::unordered_map<std::string, File>;
    struct Spare {
        std::string address;
        TexturePtr texture;
    };
    TexturePtr TakeSpare(const Image& image);

    /// `beforeLast` is kept until the new cube has looked for its own files there.
    Files shown, last, beforeLast;
    /// The sizes for the cube that is loading or shown.
    size_t fileBytes = 0, textureBytes = 0;
    std::vector<Spare> spare;
};

} // namespace lumora
