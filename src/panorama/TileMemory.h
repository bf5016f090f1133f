#pragma once

#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"

#include <string>
#include <unordered_map>

namespace lumora {

/// Keeps the pictures of the cube that was shown last, so that the way back to it needs no waiting and no connection.
class TileMemory : public Component {
public:
    /// Takes over the pictures of the tiles that stand below this object. Where there are none, the older ones stay.
    void Remember();
    /// Null when it was not among them.
    TexturePtr Find(const std::string& address) const;
    void Forget() { pictures.clear(); }

private:
    std::unordered_map<std::string, TexturePtr> pictures;
};

} // namespace lumora
