/*
 * Shows a picture on the panel that DescriptionHandler makes for a mark, scaled to the author's
 * wishes and to the free space. Open stores the options before Build, because Build ends with the
 * first LoadImage, which reads them. The loaded size goes into pixels; from then on the placing
 * callback runs Fit, which picks the size and hands it to SetSize. A change of language loads the
 * picture again only if its address differs.
 */
#include "hotspots/opened/PopupImage.h"

#include "content/TellAuthor.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/ViewDistances.h"
#include "hotspots/marks/FacingCanvas.h"
#include "hotspots/opened/DescriptionHandler.h"
#include "hotspots/opened/PanelPlace.h"
#include "media/overlays/MediaOverlay.h"
#include "ui/look/Look.h"
#include "ui/widgets/PointerClickTrigger.h"

namespace lumora {

namespace {

/// What a panel has beside its content, at both sides together.
constexpr float inset = 50;
constexpr float narrowest = 300;

/// On the picture, so that the wheel doesn't zoom the place behind it.
class WheelStop : public Component, public PointerScroll {
public:
    void OnPointerScroll(PointerEvent&) override {}
};

} // namespace

Object& PopupImage::Open(HotspotVR& owner, const MediaRequest& request) {
    Object& object = DescriptionHandler::Create(owner, *request.mark).GetObject();
    object.SetName(request.objectName);
    auto& popup = object.Add<PopupImage>();
    popup.options = request.options;
    popup.Build(owner);
    return object;
}

void PopupImage::Build(HotspotVR& owner) {
    auto& words = *Get<DescriptionHandler>();
    room = Rectangle::Create("Room", words.Panel());
    room->GetObject().SetSiblingIndex(0);
    room->GetObject().Add<LayoutElement>().preferred.y = 120;
    Look::AddTurningRing("Loader", *room);
    popupImage = Rectangle::Create("Picture", *room).GetObject().Add<ImageView>();
    popupImage->SetOnPanel();
    auto close = [&owner] { owner.CloseDescription(); };
    auto& picture = popupImage->GetObject().Add<PointerClickTrigger>();
    picture.onClick.Add(owner, [close](auto&) { close(); });
    picture.answersGaze = false;
    popupImage->GetObject().Add<WheelStop>();
    Look::ButtonParts button = Look::AddIconButton("Close", *room, "Dialog/Close", Look::Icon::close);
    closeButton = button.place->Pin({1, 1}, {-8, -8}, glm::vec2(48));
    button.button->onClick.Add(owner, close);

    // pixels is 0,0 until a picture is loaded and again after a failure, and Fit divides by it.
    words.onPlacing.Add(*this, [this, owner = Ref(owner)] {
        if (owner && pixels.x > 0) Fit(*owner);
    });
    words.hasCloseButton = true;
    words.Show(owner);
    ProjectTranslation::onLanguageChanged.Add(*this, [this, &words] {
        words.Refresh();
        LoadImage();
    });
    LoadImage();
}

void PopupImage::LoadImage() {
    if (std::exchange(address, MediaOverlay::AddressIn(options)) == address) return;
    popupImage->Load({*address}, [this](const ImageResult& image) {
        auto& words = *Get<DescriptionHandler>();
        if (Object* loader = room->GetObject().Child("Loader")) loader->Destroy();
        room->GetObject().SetActive(bool(image));
        pixels = image ? image.size : glm::vec2(0);
        words.ShowNote({});
        if (!image) {
            TellAuthor("image", options["id"], address->Text(), image.error);
            words.ShowNote(LanguageTools::GetTranslation("Hotspot/PictureFailed", {}, {ReasonForUser(image.error)}));
        }
        words.SetPanelLocation();
        EventManager::onMediaShown(GetObject(), bool(image));
    });
}

void PopupImage::Fit(const HotspotVR& owner) {
    glm::vec2 largest(540, owner.Description().empty() ? 480 : 360);
    // Authors may write a decimal comma: "1,5" turns 540 by 480 into 810 by 720. Text that isn't a
    // number counts as 0 and changes nothing.
    if (double scale = ReadNumber(Replace(owner.hotspotDict["customvar_imagescale"], ",", ".")).value_or(0); scale > 0)
        largest *= std::clamp(scale, 0.1, 4.0);
    std::string target = LowerAscii(owner.hotspotDict["target"]);
    // A field of view replaces the limits above, the scale included. The width is the one that
    // spans this angle, and the height may be twice that.
    if (size_t at = target.find("fov="); at != target.npos)
        if (double fov = ReadNumber(target.substr(at + 4)).value_or(0); fov > 0)
            largest = glm::vec2(2 * std::tan(glm::radians(std::min(fov, 120.0)) / 2) / ViewDistances::headsetUnit) *
                      glm::vec2(1, 2);
    // The smaller ratio keeps the proportions: 1600 by 1200 without a description becomes 540 by
    // 405. Small pictures are enlarged in the same way.
    glm::vec2 size = pixels * std::min(largest.x / pixels.x, largest.y / pixels.y);
    SetSize(size);
    auto& canvas = *Get<FacingCanvas>();
    if (!canvas.View()) return;

    // On a screen, the panel must fit in beside its mark.
    constexpr float smallest = 120;
    Rectangle& panel = Get<DescriptionHandler>()->Panel();
    // The height of the text depends on the panel's width, which SetSize has just changed, so it
    // is measured after a new layout.
    panel.LayOutNow();
    // With 100 of text, a picture of 540 by 405 gets 505 / 540 = 0.935 from a room of 555 by 504.
    // The better room counts, the longer side keeps at least 120 where both are too small, and the
    // cap of 1 below prevents enlarging.
    float words = panel.Size().y - room->Size().y, part = smallest / std::max(size.x, size.y);
    for (glm::vec2 free : Get<DescriptionHandler>()->Place().Rooms())
        if (free.x >= narrowest + inset)
            part = std::max(part, std::min((free.x - inset) / size.x, (free.y - words) / size.y));
    SetSize(size * std::min(part, 1.f));
}

void PopupImage::SetSize(glm::vec2 size) {
    // The button stands on the picture, or beside a tiny one.
    constexpr float button = 48, aside = 8, lowest = button + 2 * aside;
    popupImage->Place().Pin({0.5f, 1}, {0, 0}, size);
    // Measured from the middle of the room: a picture 540 wide puts the button at 238, one of 64
    // or less at 0.
    closeButton->Pin({0.5f, 1}, {(std::max(size.x, lowest) - button) / 2 - aside, -aside}, glm::vec2(button));
    room->Get<LayoutElement>()->preferred.y = std::max(size.y, lowest);
    Get<DescriptionHandler>()->Panel().SetSizeOffset({std::max(size.x, narrowest) + inset, 0}).MarkDirty();
}

} // namespace lumora
