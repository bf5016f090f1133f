#include "panorama/TileMemory.h"

#include "panorama/QuadHandler.h"

namespace lumora {

void TileMemory::Remember() {
    std::unordered_map<std::string, TexturePtr> shown;
    for (auto* tile : GetObject().GetAllBelow<QuadHandler>(true))
        if (TexturePtr picture = tile->Picture()) shown.emplace(tile->Address(), std::move(picture));
    if (!shown.empty()) pictures = std::move(shown);
}

TexturePtr TileMemory::Find(const std::string& address) const {
    auto found = pictures.find(address);
    return found == pictures.end() ? nullptr : found->second;
}

} // namespace lumora
