#include "panorama/TileMemory.h"

#include "engine/base/System.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "panorama/QuadHandler.h"

#include <algorithm>

namespace lumora {

/// Of one cube's files.
static constexpr size_t mostBytes = 24 << 20;

void TileMemory::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourTilesReady.Add(*this, [this] {
        dropping.Stop();
        dropping = StartRoutine(DropWhatIsLeft());
    });
}

/// One in each frame: the system takes its time over memory that it gets back.
Routine TileMemory::DropWhatIsLeft() {
    beforeLast.clear();
    co_await Until([] { return StateManager::fadeState != FadeState::Black; });
    for (co_await NextFrame(); !spare.empty(); co_await NextFrame()) {
        spare.pop_back();
        System::ReleaseFreedMemory();
    }
}

void TileMemory::Remember(const std::vector<QuadHandler*>& tiles) {
    dropping.Stop();
    for (auto* tile : tiles)
        if (tile->Picture()) spare.push_back(tile->Picture());
    shownBytes = 0;
    if (!shown.empty()) beforeLast = std::exchange(last, std::exchange(shown, {}));
}

TileMemory::File TileMemory::Find(const std::string& address) const {
    for (auto* files : {&last, &beforeLast})
        if (auto found = files->find(address); found != files->end()) return found->second;
    return nullptr;
}

TexturePtr TileMemory::Upload(const std::string& address, File file, const Image& image) {
    if ((shownBytes += file->size()) <= mostBytes) shown[address] = std::move(file);
    if (TexturePtr texture = TakeSpare(image)) {
        texture->Update(0, 0, image.width, image.height, image.pixels.data());
        return texture;
    }
    // One that does not fit makes room.
    if (!spare.empty()) spare.pop_back();
    return Texture::Create(image);
}

void TileMemory::Forget() {
    for (auto* files : {&shown, &last, &beforeLast}) files->clear();
    spare.clear();
    shownBytes = 0;
}

TexturePtr TileMemory::TakeSpare(const Image& image) {
    auto fitting = std::ranges::find_if(spare, [&](auto& old) {
        return old.use_count() == 1 && old->Width() == image.width && old->Height() == image.height;
    });
    if (fitting == spare.end()) return nullptr;
    TexturePtr texture = *fitting;
    spare.erase(fitting);
    return texture;
}

} // namespace lumora
