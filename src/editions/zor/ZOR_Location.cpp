#include "editions/zor/ZOR_Location.h"

#include "content/CacheManager.h"
#include "editions/zor/ZOR_MenuManager.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/edition/FontReplacer.h"

namespace lumora {

ZOR_Location& ZOR_Location::Create(const DB::Locations& location, Rectangle& parent) {
    Object& object = Object::CreateInactive(location.keyword, &parent.GetObject());
    Rectangle& place = object.Add<Rectangle>().SetSizeOffset(CardFace::size);
    auto& card = object.Add<ZOR_Location>();
    card.locationData = location;
    card.face = CardFace::Build(place);
    card.face.title->SetText(location.name);
    card.face.LeaveRoomFor(0, false);
    card.face.button->onClick.Add(card, [&card] { card.ShowLocation(); });
    FontReplacer::ChangeFont(object);
    return card;
}

void ZOR_Location::OnEnable() {
    if (!face.picture->GetTexture()) StartRoutine(LoadPictures());
}

/// Also downloads the pictures that the location's tours need, so that they are available without a network.
Routine ZOR_Location::LoadPictures() {
    const std::string& address = locationData.image;
    co_await CardFace::LoadPicture(*face.picture, Address::OfProgram(address));
    if (!face.picture->GetTexture())
        Log::Info("X [ZOR_Location LocationImageLoaded] Failed to load location image: {}", WithoutSecrets(address));
    CardFace::FadeIn(*face.picture);
    for (const std::string& later : {locationData.header, locationData.panorama})
        if (!later.empty())
            co_await CacheManager::LoadAsset(Address::OfProgram(later), {.kind = CacheOptions::Kind::PlainFile});
}

void ZOR_Location::ShowLocation() { ZOR_MenuManager::The().ShowToursMenu(locationData); }

} // namespace lumora
