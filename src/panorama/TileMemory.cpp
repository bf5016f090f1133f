#include "panorama/TileMemory.h"

#include "panorama/QuadHandler.h"

#include <algorithm>

namespace lumora {

/// For the cube that is shown and all that is kept. A larger cube has everything to itself.
static constexpr size_t mostBytes = 80 << 20;

void TileMemory::Awake() { Claim(*this); }

void TileMemory::Remember(const std::vector<QuadHandler*>& tiles) {
    Pictures shown;
    for (auto* tile : tiles)
        if (tile->Picture()) shown.emplace(tile->Address(), tile->Picture());
    uploadedBytes = 0;
    if (shown.empty()) return;
    GiveUp(beforeLast);
    beforeLast = std::exchange(last, std::move(shown));
}

TexturePtr TileMemory::Find(const std::string& address) const {
    for (auto* pictures : {&last, &beforeLast})
        if (auto found = pictures->find(address); found != pictures->end()) return found->second;
    return nullptr;
}

TexturePtr TileMemory::Upload(const Image& image) {
    uploadedBytes += image.pixels.size();
    GiveUp(beforeLast);
    TexturePtr texture = TakeSpare(image);
    if (!texture && OverBudget()) {
        GiveUp(last);
        texture = TakeSpare(image);
    }
    if (texture) {
        texture->Update(0, 0, image.width, image.height, image.pixels.data());
        return texture;
    }
    while (!spare.empty() && OverBudget()) spare.pop_back();
    return Texture::Create(image);
}

void TileMemory::Forget() {
    last.clear();
    beforeLast.clear();
    spare.clear();
}

/// Those that are shown again stay as they are.
void TileMemory::GiveUp(Pictures& pictures) {
    for (auto& [address, picture] : pictures)
        if (picture.use_count() == 1) spare.push_back(picture);
    pictures.clear();
}

TexturePtr TileMemory::TakeSpare(const Image& image) {
    auto fitting = std::ranges::find_if(
        spare, [&](auto& old) { return old->Width() == image.width && old->Height() == image.height; });
    if (fitting == spare.end()) return nullptr;
    TexturePtr texture = *fitting;
    spare.erase(fitting);
    return texture;
}

bool TileMemory::OverBudget() const {
    size_t bytes = uploadedBytes;
    auto count = [&](const TexturePtr& texture) { bytes += size_t(texture->Width()) * texture->Height() * 4; };
    for (auto& [address, picture] : last) count(picture);
    std::ranges::for_each(spare, count);
    return bytes > mostBytes;
}

} // namespace lumora
