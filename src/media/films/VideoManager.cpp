#include "media/films/VideoManager.h"

#include "engine/base/Log.h"
#include "engine/graphics/Renderer.h"
#include "engine/net/Http.h"
#include "media/films/FilmFiles.h"

namespace lumora {

void VideoManager::Update() {
    if (videoList.empty() || openFilms >= std::max(maxConcurrent, 1)) return;
    Open(videoList.front());
    videoList.erase(videoList.begin());
}

void VideoManager::Open(const std::string& address) {
    auto& player = Object::Create("Thumbnail", GetObject()).Add<VideoPlayer>();
    auto close = [this, &player] {
        openFilms--;
        player.GetObject().Destroy();
    };
    player.onFirstFrame.Add(*this, [=, this, &player] {
        videoTextures[address] = Reduced(player.GetTexture());
        close();
    });
    player.onError.Add(*this, [=](auto, const std::string& reason) {
        Log::Info("[VideoManager] No picture of {}: {}", WithoutSecrets(address), reason);
        close();
    });
    openFilms++;
    OpenFilm(player, address, false);
}

TexturePtr VideoManager::Reduced(TexturePtr picture) const {
    constexpr int mostHalvings = 4;
    Material copy("unlit");
    for (int i = 0; reduceResolution && i < mostHalvings; i++) {
        if (picture->Width() < 2 * targetWidth && picture->Height() < 2 * targetHeight) break;
        RenderTarget half(std::max(picture->Width() / 2, 1), std::max(picture->Height() / 2, 1), false);
        Renderer::Blit(picture, half, copy);
        picture = half.Picture();
    }
    return picture;
}

} // namespace lumora
