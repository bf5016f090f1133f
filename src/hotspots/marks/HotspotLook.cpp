/*
 * Registers one function that dresses marks in the edition's picture, for the listed skin ids or
 * else as the default, and clears both registrations on destruction. A mark keeps its own sign
 * until the picture has loaded.
 */
#include "hotspots/marks/HotspotLook.h"

#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "hotspots/HotspotSelector.h"
#include "images/ImageView.h"

namespace lumora {

void HotspotLook::Awake() {
    HotspotDress dress = [address = Address::OfProgram("file://" + Customization::Get().File(picture).string()),
                          size = size](HotspotMark& mark) {
        auto& view = Rectangle::Create("Icon-Edition", mark.Disc()).Fill().GetObject().Add<ImageView>();
        view.pointerTarget = false;
        view.Load({.address = address, .retain = true}, [&mark, &view, size, address](const ImageResult& image) {
            // The smaller of the two ratios keeps the picture's shape: 200 by 100 in a room of 56
            // by 56 gives 0.28, so 56 by 28.
            if (image)
                mark.WearPicture(image.size * std::min(size.x / image.size.x, size.y / image.size.y), view.Place());
            else
                Log::Info("[HotspotLook] {} is not shown: {}", address.Text(), image.error);
        });
    };
    for (auto& skinId : skinIds) HotspotSelector::SetHotspot(skinId, dress);
    if (skinIds.empty()) HotspotSelector::SetDefaultHotspot(dress);
}

void HotspotLook::OnDestroy() {
    HotspotSelector::ClearHotspotList();
    HotspotSelector::SetDefaultHotspot({});
}

} // namespace lumora
