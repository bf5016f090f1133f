#include "panorama/TileMemory.h"

#include "foundation/EventManager.h"
#include "panorama/QuadHandler.h"

#include <algorithm>

namespace lumora {

/// Of both cubes together.
static constexpr size_t mostBytes = 80 << 20;

void TileMemory::Awake() {
    if (Claim(*this)) EventManager::onTourTilesReady.Add(*this, [this] { spare.clear(); });
}

void TileMemory::Remember(const std::vector<QuadHandler*>& tiles) {
    Pictures shown;
    for (auto* tile : tiles)
        if (tile->Picture()) shown.emplace(tile->Address(), tile->Picture());
    if (!shown.empty()) spare = std::exchange(last, std::move(shown));
    bytes = 0;
    for (auto& [address, picture] : last) bytes += size_t(picture->Width()) * picture->Height() * 4;
}

TexturePtr TileMemory::Find(const std::string& address) const {
    for (auto* pictures : {&last, &spare})
        if (auto found = pictures->find(address); found != pictures->end()) return found->second;
    return nullptr;
}

TexturePtr TileMemory::Upload(const Image& image) {
    bytes += image.pixels.size();
    if (bytes > mostBytes) spare.merge(last);
    // Finding new room costs the card more than filling it.
    auto fitting = std::ranges::find_if(spare, [&](auto& entry) {
        const TexturePtr& old = entry.second;
        return old.use_count() == 1 && old->Width() == image.width && old->Height() == image.height;
    });
    if (fitting == spare.end()) {
        spare.clear(); // this cube is cut in another way
        return Texture::Create(image);
    }
    TexturePtr texture = spare.extract(fitting).mapped();
    texture->Update(0, 0, image.width, image.height, image.pixels.data());
    return texture;
}

void TileMemory::Forget() {
    last.clear();
    spare.clear();
    bytes = 0;
}

} // namespace lumora
