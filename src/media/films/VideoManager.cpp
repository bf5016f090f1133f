#include "media/films/VideoManager.h"

#include "engine/base/Log.h"
#include "engine/graphics/Renderer.h"
#include "engine/net/Http.h"
#include "engine/ui/Graphic.h"
#include "foundation/edition/Customization.h"
#include "media/films/FilmFiles.h"
#include "ui/look/Look.h"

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
        Show(videoTextures[address] = Reduced(player.GetTexture()));
        close();
    });
    player.onError.Add(*this, [=](const Failure& reason) {
        Log::Info("[VideoManager] No picture of {}: {}", WithoutSecrets(address), reason);
        close();
    });
    openFilms++;
    bool isFile = address.find("://") == address.npos;
    OpenFilm(player, Address::OfProgram(isFile ? "file://" + Customization::Get().File(address).string() : address),
             false);
}

void VideoManager::Show(const TexturePtr& picture) {
    auto width = float(targetWidth);
    if (!row) {
        auto* panel = Get<Rectangle>();
        Rectangle& room = panel ? *panel : Canvas::CreateInWorld("Board", glm::vec2(width), 1 / width, &GetObject());
        row = Look::AddRow("Pictures", room).GetObject();
        auto& size = row->Add<FitContent>();
        size.width = size.height = true;
    }
    Object& place = Rectangle::Create("Picture", *row).GetObject();
    place.Add<Picture>().SetTexture(picture);
    place.Add<LayoutElement>().preferred = {width, width * float(picture->Height()) / float(picture->Width())};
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
