#include "hotspots/opened/PopupImage.h"

#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/ViewDistances.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/marks/FacingCanvas.h"
#include "hotspots/opened/DescriptionHandler.h"
#include "ui/look/Look.h"
#include "ui/widgets/PointerClickTrigger.h"
#include "xr/devices/XRManager.h"

namespace lumora {

Object& PopupImage::Open(HotspotVR& owner, const MediaRequest& request) {
    Object& object = DescriptionHandler::Create(owner).GetObject();
    object.SetName(request.objectName);
    object.Add<PopupImage>().LoadImage(owner, request.address);
    return object;
}

void PopupImage::LoadImage(HotspotVR& owner, const std::string& address) {
    auto& words = *Get<DescriptionHandler>();
    Rectangle& room = Rectangle::Create("Room", words.Panel());
    room.GetObject().SetSiblingIndex(0);
    room.GetObject().Add<LayoutElement>().preferred.y = 120;
    Look::AddTurningRing("Loader", room);
    popupImage = Rectangle::Create("Picture", room).GetObject().Add<ImageView>();
    popupImage->SetOnPanel();
    popupImage->GetObject().Add<PointerClickTrigger>().onClick.Add(owner,
                                                                   [&owner](auto&) { owner.CloseDescription(); });
    Look::ButtonParts closeButton = Look::AddIconButton("Close", room, "Dialog/Close", Look::Icon::close);
    closeButton.place->Pin({1, 1}, {-8, -8}, glm::vec2(48));
    closeButton.button->onClick.Add(owner, [&owner] { owner.CloseDescription(); });
    words.Show(owner, false);
    if (auto* devices = XRManager::Instance())
        devices->xrActiveStateChange.Add(*this, [this, &words, owner = Ref(owner)](bool) {
            if (!owner || pixels.x <= 0 || !words.Panel().GetObject().Active()) return;
            Fit(*owner);
            words.SetPanelLocation();
        });

    popupImage->Load({address}, [this, &room, &words, owner = Ref(owner)](const ImageResult& image) {
        if (!owner) return;
        room.GetObject().Child("Loader")->Destroy();
        room.GetObject().SetActive(bool(image));
        pixels = image ? image.size : glm::vec2(0);
        if (image)
            Fit(*owner);
        else
            words.ShowNote(LanguageTools::GetTranslation("Hotspot/PictureFailed", {}, {image.error}));
        words.SetPanelLocation();
        EventManager::onMediaShown(GetObject(), bool(image));
    });
}

void PopupImage::Fit(const HotspotVR& owner) {
    constexpr float inset = 50, narrowest = 300, lowest = 64;
    glm::vec2 largest(540, owner.Description().empty() ? 480 : 360);
    if (double scale = ReadNumber(Replace(owner.hotspotDict["customvar_imagescale"], ",", ".")).value_or(0); scale > 0)
        largest *= std::clamp(scale, 0.1, 4.0);
    std::string target = LowerAscii(owner.hotspotDict["target"]);
    if (size_t at = target.find("fov="); at != target.npos)
        if (double fov = ReadNumber(target.substr(at + 4)).value_or(0); fov > 0)
            largest = glm::vec2(2 * std::tan(glm::radians(std::min(fov, 120.0)) / 2) / ViewDistances::headsetUnit) *
                      glm::vec2(1, 2);
    // On a screen, the text must fit in beside the picture.
    if (auto view = Get<FacingCanvas>()->View())
        largest = glm::min(largest, view->size - glm::vec2(2 * inset, owner.Description().empty() ? 200 : 320));
    glm::vec2 size = pixels * std::min(largest.x / pixels.x, largest.y / pixels.y);
    popupImage->Place().SetSizeOffset(size);
    popupImage->GetObject().Parent()->Get<LayoutElement>()->preferred.y = std::max(size.y, lowest);
    Get<DescriptionHandler>()->Panel().SetSizeOffset({std::max(size.x, narrowest) + inset, 0}).MarkDirty();
}

} // namespace lumora
