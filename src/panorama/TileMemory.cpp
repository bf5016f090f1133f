#include "panorama/TileMemory.h"

#include "foundation/EventManager.h"
#include "panorama/QuadHandler.h"

#include <algorithm>

namespace lumora {

void TileMemory::Awake() {
    if (Claim(*this)) EventManager::onTourTilesReady.Add(*this, [this] { beforeLast.clear(); });
}

void TileMemory::Remember(const std::vector<QuadHandler*>& tiles) {
    Pictures shown;
    for (auto* tile : tiles)
        if (tile->Picture()) shown.emplace(tile->Address(), tile->Picture());
    if (!shown.empty()) beforeLast = std::exchange(last, std::move(shown));
}

TexturePtr TileMemory::Find(const std::string& address) const {
    for (auto* pictures : {&last, &beforeLast})
        if (auto found = pictures->find(address); found != pictures->end()) return found->second;
    return nullptr;
}

TexturePtr TileMemory::Upload(const Image& image) {
    // Finding new room costs the card more than filling it.
    auto spare = std::ranges::find_if(beforeLast, [&](auto& entry) {
        const TexturePtr& old = entry.second;
        return old.use_count() == 1 && old->Width() == image.width && old->Height() == image.height;
    });
    if (spare == beforeLast.end()) return Texture::Create(image);
    TexturePtr texture = beforeLast.extract(spare).mapped();
    texture->Update(0, 0, image.width, image.height, image.pixels.data());
    return texture;
}

void TileMemory::Forget() {
    last.clear();
    beforeLast.clear();
}

} // namespace lumora
