#include "skin/types/SkinElementExternal.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Texts.h"
#include "engine/scene/Pace.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/GuidedSession.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/ElementTexts.h"
#include "ui/dialogs/ViewMessage.h"

namespace lumora {

static constexpr std::string_view customImageName = "_custom";

/// The tour sets pictures by itself, too, and so does a pointer that only passes.
static bool IsClicked() {
    auto reach = GuidedSession::Unsent::Now();
    return reach != GuidedSession::Reach::Here && reach != GuidedSession::Reach::ByTour;
}

void SkinElementExternal::InitElement() {
    const ElementProperties& properties = Element().elementDict;
    url = properties.GetDictString("url");
    unloadonhide = properties.GetDictBool("unloadonhide");

    image = SkinPicture::Create(Element(), "image");
    image->retain = !unloadonhide;
    image->pointerTarget = false;
    // The skin's value "externalenlarge" means the opposite of its name.
    image->fit = {PictureFit::ScalingNamed(properties.GetDictString("externalscaling")),
                  properties.GetDictInt("externalalignment"), !properties.GetDictBool("externalenlarge")};
    image->onSettled.Add(*this, [this] { OnSettled(); });
    if (properties.GetDictBool("externalclip")) {
        Object& window = Element().AddGraphic("Clip").Fill().GetObject();
        window.Add<Clip>();
        image->GetObject().SetParent(&window, false);
    }
    ProjectTranslation::onLanguageChanged.Add(*this, [this] { SetImage(true); });
    SetImage(false);
}

void SkinElementExternal::OnEnable() {
    if (unloadonhide) SetImage(false);
    SizeCustomImage();
}

void SkinElementExternal::OnDisable() {
    if (!unloadonhide || !image) return;
    image->GiveBack();
    usingUrl.clear();
}

void SkinElementExternal::UpdateSize(float width, float height) {
    if (!image) return;
    image->Fit({width, height});
    SizeCustomImage();
}

bool SkinElementExternal::SetValue(const std::string& value, const std::string& kind) {
    if (!kind.empty() && kind != "0") return true;
    url = value;
    isOpened = !value.empty() && IsClicked();
    // A picture that has not come is asked for anew.
    if (GetPictureState() == PictureState::Failed) usingUrl.clear();
    SetImage(true);
    return true;
}

const ElementHotspot* SkinElementExternal::Hotspot() const {
    return Element().parentHotspot ? Element().parentHotspot->hotspot.get() : nullptr;
}

void SkinElementExternal::SetImage(bool stealth) {
    if (!image || (unloadonhide && !GetObject().ActiveInScene())) return;
    std::string address = UnsealAddress(FormatSealed(ProjectTranslation::GetTranslation(url), Element()));
    if (address == customImageName) {
        const ElementHotspot* hotspot = Hotspot();
        address = hotspot ? hotspot->customimage : "";
        if (!address.empty()) Element().SetSize(float(hotspot->customimagewidth), float(hotspot->customimageheight));
    }
    // An empty address leaves the last picture: pop-ups are emptied while they are still fading.
    if (std::exchange(usingUrl, address) == address || address.empty()) return;
    image->pointerTarget = false;
    auto sources = SkinPictureSources::At(SkinGlobals::ResolveTourUrl(address));
    // The export has copied files from the author's disk.
    if (StartsWithIgnoringCase(address, "file:"))
        sources.Add(SkinPictureSources::At(
            SkinGlobals::ResolveTourUrl("images/" + address.substr(address.find_last_of(":/\\") + 1))));
    image->Borrow(std::move(sources), stealth);
}

void SkinElementExternal::OnSettled() {
    image->pointerTarget = image->GetState() == PictureState::Shown && !Element().advanced.permeable;
    SizeCustomImage();
    bool isMissing = std::exchange(isOpened, false) && image->GetState() == PictureState::Failed;
    if (isMissing && GetObject().ActiveInScene()) TellViewer();
}

/// An empty pop-up would explain nothing. Marks are also without their picture what they are.
void SkinElementExternal::TellViewer() const {
    if (Element().parentHotspot) return;
    ViewMessage::ShowMessageAfterLoad(
        LanguageTools::GetTranslation("Hotspot/PictureFailed", {}, {ReasonForUser(image->Reason())}), 5);
}

void SkinElementExternal::SizeCustomImage() {
    sizing.Stop();
    if (url != customImageName || GetPictureState() != PictureState::Shown || !ActiveAndEnabled()) return;
    if (Customization::Get().appSkinSettings.useLegacyCustomImageScaling)
        return PictureFit().Apply(image->Place(), {}, {Element().position.width, Element().position.height});
    sizing = StartRoutine([this]() -> Routine {
        for (;; co_await AnyFrame())
            if (auto size = CustomImageSize(); size && glm::distance(*size, image->Place().Size()) > 0.05f)
                image->Place().Pin({0.5f, 0.5f}, {0, 0}, *size);
    });
}

/// A picture "in 3D" spans its angle of the panorama; others keep their pixels on the screen, whatever the zoom.
std::optional<glm::vec2> SkinElementExternal::CustomImageSize() const {
    const ElementHotspot* hotspot = Hotspot();
    Canvas* canvas = Canvas::Of(GetObject());
    Camera* camera = Camera::Main();
    if (!hotspot || !canvas || !camera) return {};
    glm::vec2 pixels(hotspot->customimagewidth, hotspot->customimageheight);
    if (pixels.x < 1 || pixels.y < 1) pixels = image->OwnSize();
    if (canvas->Outermost().GetKind() != Canvas::Kind::World) return pixels;

    // Measured at the canvas, so that the picture still grows with an element that is scaled.
    const Object& place = canvas->Outermost().GetObject();
    float unit = glm::length(glm::vec3(place.WorldMatrix()[0]));
    if (!(unit > 0)) return {};
    float distance = glm::distance(camera->GetObject().Position(), place.Position());
    auto spanOf = [&](float degrees) {
        return 2 * distance * std::tan(glm::radians(std::clamp(degrees, 0.f, 179.f) / 2)) / unit;
    };
    if (hotspot->use3D) return pixels * spanOf(hotspot->fov) / pixels.x;
    const Camera& seer = camera->mirrors ? *camera->mirrors : *camera;
    return pixels * spanOf(seer.fieldOfView) / SkinGlobals::GetSkinScreenReference().y;
}

} // namespace lumora
