#include "skin/types/ThreeStatePicture.h"

#include "foundation/edition/Customization.h"
#include "foundation/storage/Addresses.h"
#include "skin/elements/SkinElement.h"
#include "state/skin/SkinVariables.h"

#include <fmt/format.h>

namespace lumora {

void ThreeStatePicture::InitElement() {
    image = AddPicture("image", "");
    imageOver = AddPicture("imageover", "__o");
    imageActive = AddPicture("imageactive", "__a");
    for (auto& over : {imageOver, imageActive})
        if (over) {
            over->pointerTarget = false;
            over->onSettled.Add(*this, [this] { OnPointerStateChanged(); });
        }
    OnPointerStateChanged();
}

SkinPicture* ThreeStatePicture::AddPicture(const char* property, std::string_view suffix) {
    SkinElement& element = Element();
    const std::string& name = element.elementDict.GetDictString(property);
    // Without a picture at rest, the element is still there for pointers.
    if (name.empty() && !suffix.empty()) return nullptr;

    std::string own = FileNameOfId(element.skin_id);
    SkinPictureSources sources;
    // Elements with the same id have numbers in their pictures' names, and an export's script counts them anew.
    if (!own.empty() && name.starts_with(own) && std::isdigit(uint8_t(name[own.size()])))
        sources = SkinPictureSources::Files(name, Format());
    sources.Add(SkinPictureSources::Named(name, Format()));
    // An export names its files after the element, whatever they were called before.
    if (!own.empty() && name.find('.') != name.npos)
        sources.Add(SkinPictureSources::Named(fmt::format("{}{}.{}", own, suffix, GetFileType(name)), Format()));

    SkinPicture& picture = SkinPicture::Create(element, property);
    picture.animate = Animates();
    picture.retain = bool(element.parentHotspot);
    picture.Borrow(std::move(sources));
    return &picture;
}

void ThreeStatePicture::UpdateSize(float width, float height) {
    for (auto& picture : {image, imageOver, imageActive})
        if (picture) picture->Fit({width, height});
}

void ThreeStatePicture::OnPointerStateChanged() {
    auto isThere = [](const Ref<SkinPicture>& picture) {
        return picture && picture->GetState() == PictureState::Shown;
    };
    bool pressed = Element().mouseDown && isThere(imageActive);
    if (imageActive) imageActive->SetEnabled(pressed);
    if (imageOver) imageOver->SetEnabled(!pressed && Element().mouseOver && isThere(imageOver));
}

std::string_view ThreeStatePicture::Format() const {
    switch (Element().elementDict.GetDictInt("imageformat", -1)) {
    case 0: return "png";
    case 1: return "jpg";
    case 2: return "webp";
    default: return {};
    }
}

std::string_view SkinElementSvg::Format() const {
    return SkinVariables::GetBool("lumo_use_png", Customization::Get().appSkinSettings.usePngForSvg) ? "png" : "svg";
}

} // namespace lumora
