#include "hotspots/marks/HotspotLook.h"

#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "hotspots/HotspotSelector.h"
#include "images/ImageView.h"

namespace lumora {

void HotspotLook::Awake() {
    HotspotDress dress = [address = "file://" + Customization::Get().File(picture).string(),
                          size = size](HotspotMark& mark) {
        auto& view = Rectangle::Create("Icon-Edition", mark.Disc()).Fill().GetObject().Add<ImageView>();
        view.pointerTarget = false;
        view.Load({.address = address, .retain = true}, [&mark, &view, size, address](const ImageResult& image) {
            if (image)
                mark.WearPicture(size, view.Place());
            else
                Log::Info("[HotspotLook] {} is not shown: {}", address, image.error);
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
