/*
 * Hands what a removed cube leaves behind to the next one. Remember moves its pictures to the
 * spare list and shifts its files back by one generation; TakeBack, Find and Upload then serve the
 * new cube from there. When the tour's tiles are ready, the oldest files go, and so do the spares
 * beyond the usual budget.
 */
#include "panorama/TileMemory.h"

#include "foundation/ports/EventManager.h"
#include "panorama/QuadHandler.h"

#include <algorithm>

namespace lumora {

/// The most bytes for the files of a cube.
static constexpr size_t mostFileBytes = 24 << 20;
/// The bytes of a usual cube's textures: so much is kept for the next cube, even when the present one needs less.
static constexpr size_t usualTextureBytes = 40 << 20;

static size_t BytesOf(const TexturePtr& texture) {
    return Texture::BytesOf(Texture::Format::Colour, texture->Width(), texture->Height());
}

void TileMemory::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourTilesReady.Add(*this, [this] {
        beforeLast.clear();
        size_t bytes = textureBytes;
        // The sum starts with the present cube and also grows for a spare that goes, so all after
        // the first excess go too. With 30 MiB in use and spares of 4 MiB, two stay (34, 38) and
        // the third (42) ends it.
        std::erase_if(spare, [&](auto& old) { return (bytes += BytesOf(old.texture)) > usualTextureBytes; });
    });
}

void TileMemory::Remember(const std::vector<QuadHandler*>& tiles) {
    for (auto* tile : tiles)
        if (tile->Picture()) spare.push_back({tile->Address(), tile->Picture()});
    fileBytes = textureBytes = 0;
    // With A in `last` and B in `shown`, this leaves B in `last` and A in `beforeLast`.
    if (!shown.empty()) beforeLast = std::exchange(last, std::exchange(shown, {}));
}

TexturePtr TileMemory::TakeBack(const std::string& address) {
    auto found = std::ranges::find(spare, address, &Spare::address);
    if (found == spare.end()) return nullptr;
    // The file joins the present generation, or the next two removals would drop it.
    if (File file = Find(address)) shown[address] = std::move(file);
    TexturePtr texture = found->texture;
    textureBytes += BytesOf(texture);
    spare.erase(found);
    return texture;
}

TileMemory::File TileMemory::Find(const std::string& address) const {
    for (auto* files : {&last, &beforeLast})
        if (auto found = files->find(address); found != files->end()) return found->second;
    return nullptr;
}

TexturePtr TileMemory::Upload(const std::string& address, File file, const Image& image) {
    textureBytes += image.pixels.size();
    // A file on this machine need not be kept.
    bool fetched = !address.starts_with("file:");
    // A refused file still counts, so once the limit is passed, later small files are refused too.
    if (fetched && (fileBytes += file->size()) <= mostFileBytes) shown[address] = std::move(file);
    if (TexturePtr texture = TakeSpare(image)) {
        texture->Update(0, 0, image.width, image.height, image.pixels.data());
        return texture;
    }
    // A spare texture that does not fit is given up.
    if (!spare.empty()) spare.pop_back();
    return Texture::Create(image);
}

void TileMemory::Forget() {
    for (auto* files : {&shown, &last, &beforeLast}) files->clear();
    spare.clear();
    fileBytes = textureBytes = 0;
}

TexturePtr TileMemory::TakeSpare(const Image& image) {
    auto fitting = std::ranges::find_if(spare, [&](const Spare& old) {
        // A count of 1 means that only this list holds the texture; filling one that is still in
        // use would change a visible picture.
        return old.texture.use_count() == 1 && old.texture->Width() == image.width &&
               old.texture->Height() == image.height;
    });
    if (fitting == spare.end()) return nullptr;
    TexturePtr texture = fitting->texture;
    spare.erase(fitting);
    return texture;
}

} // namespace lumora
