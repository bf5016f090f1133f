/*
 * Replaces a mark's disc with a picture named by the hotspot, and swaps in a hover picture and a
 * gaze dial when the tour has them. Init settles size and angle from the record and the
 * preferences, then loads the normal picture; the mark takes it on once it has arrived. State
 * changes of the mark lead to ShowState, which asks for the other pictures the first time.
 * LateUpdate moves the dial and refits pictures that span a fixed angle.
 */
#include "hotspots/marks/HotspotCustomImage.h"

#include "content/TellAuthor.h"
#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/RecordValues.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/marks/FacingCanvas.h"
#include "state/tour/TourState.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

void HotspotCustomImage::AddTo(HotspotVR& hotspot, HotspotMark& mark) {
    if (hotspot.hotspotDict["customimage"].empty() || hotspot.hotspotType != HotspotType::Normal) return;
    auto& image = hotspot.GetObject().Add<HotspotCustomImage>();
    // Init already works with the mark, so it must be set first.
    image.mark = mark;
    image.Init(hotspot);
}

ImageView& HotspotCustomImage::AddVariant(const char* name) {
    auto& view = Rectangle::Create(name, *holder).Fill().GetObject().Add<ImageView>();
    view.pointerTarget = false;
    return view;
}

void HotspotCustomImage::Init(const HotspotVR& hotspot) {
    constexpr float usualPixelsPerDegree = 12.5f, usualFov = 10, usualSide = 48;
    const Record& record = hotspot.hotspotDict;
    customImageUrl = record["customimage"];
    float pixelsPerDegree = std::max(preferences.customImageScale.Get(), 0.1f);
    size = {GetDictFloat(record, "customimagewidth"), GetDictFloat(record, "customimageheight")};
    // If either side is missing or not positive, both are replaced, giving 48 by 48.
    if (!(size.x > 0 && size.y > 0)) size = glm::vec2(usualSide);
    imageFov = GetDictFloat(record, "fov");
    use3D = record["use3D"] == "1";
    // Only a preference of 0 or 1 that contradicts the record changes anything. When recalculating
    // at 12.5 pixels per degree, a width of 250 becomes 20 degrees; the other way, 16 degrees make
    // a picture 200 wide, with the height scaled alike.
    if (int forced = preferences.customImage3D.Get(); forced == int(!use3D)) {
        use3D = forced;
        bool recalculates = preferences.customImage3DRecalc.Get();
        if (recalculates && use3D) imageFov = size.x / pixelsPerDegree;
        if (recalculates && !use3D && imageFov > 0) size *= pixelsPerDegree * imageFov / size.x;
    }
    // The limit keeps half the angle at 85 degrees or less, where the tangent in LateUpdate is
    // still finite and positive.
    imageFov = imageFov > 0 ? std::min(imageFov, 170.f) : usualFov;
    size *= usualPixelsPerDegree / pixelsPerDegree;
    mark->GetObject().GetBelow<FacingCanvas>(true)->rollsWithHead = preferences.customImageLockZ.Get() == 0;

    holder = Rectangle::Create("Icon-Custom", mark->Disc()).Fill();
    normal = AddVariant("Normal");
    normal->Load({.address = TourState::Named(customImageUrl), .retain = true},
                 [this, id = hotspot.hotspotId](const ImageResult& image) {
                     if (!image) return TellAuthor("picture of the mark", id, customImageUrl, image.error);
                     // The loaded picture supplies the proportions here; LateUpdate works out the
                     // width.
                     if (use3D) size = image.size;
                     mark->WearPicture(size, *holder);
                 });
    mark->Handler().onState.Add(*this,
                                [this](Selectable::State state) { ShowState(state != Selectable::State::Normal); });

    int animate = preferences.customImageAnim.Get();
    // 1 animates every picture and 0 none; with other values the hotspot's id decides by
    // containing "_anim".
    if (animate == 1 || (animate != 0 && ContainsIgnoringCase(hotspot.hotspotId, "_anim")))
        Tween::Scale(holder->GetObject(), glm::vec3(0.9f),
                     {.seconds = 1, .ease = Ease::SineInOut, .cycles = 0, .backAndForth = true});
}

/// Loads the pictures for the other states. Few tours have them, so they are asked for only when a pointer comes.
void HotspotCustomImage::LoadVariants() {
    // The folder is dropped: "pics/shop.svg" leads to "assets/shop-hover.svg" and
    // "assets/shop-gazer.png", and if that fails to "assets/shop-gazer.webp".
    Path file = Path(customImageUrl).filename();
    auto addressOf = [&](const char* variant, std::string ending) {
        return TourState::Named("assets/" + file.stem().string() + variant + ending);
    };
    std::string ending = file.extension().string();
    hover = AddVariant("Hover");
    // The picture may come after the pointer has left, so the latest state is applied, not the one
    // that started the loading.
    hover->Load({.address = addressOf("-hover", ending), .retain = true}, [this](auto&) { ShowState(imageHovered); });
    ImageView& gazer = AddVariant("Gazer");
    gazeDial = std::make_shared<Material>("dial");
    gazeDial->blend = Material::Blend::Transparent;
    gazer.SetMaterial(gazeDial);
    bool drawn = EqualsIgnoringCase(ending, ".svg");
    gazer.Load({.address = addressOf("-gazer", drawn ? ".png" : ending), .retain = true},
               [&gazer, instead = drawn ? addressOf("-gazer", ".webp") : Address()](const ImageResult& image) {
                   if (!image && instead) gazer.Load({.address = instead, .retain = true});
               });
}

void HotspotCustomImage::ShowState(bool hovered) {
    imageHovered = hovered;
    // Must precede the next line, which uses the hover view that LoadVariants makes. The normal
    // picture stays until the hover picture has a texture.
    if (hovered && !std::exchange(askedForVariants, true)) LoadVariants();
    bool swapped = hovered && hover->GetTexture();
    normal->SetEnabled(!swapped);
    if (hover) hover->SetEnabled(swapped);
}

void HotspotCustomImage::LateUpdate() {
    if (gazeDial) gazeDial->Set("_Fill", GazeControl::GazeProgress(GetObject()));
    if (!use3D || !normal->GetTexture()) return;
    const Object& canvas = *mark->Disc().GetObject().Parent();
    // The width in metres at the hotspot's distance, divided by the canvas's scale. At 10 metres,
    // 10 degrees span about 1.75 metres; with a scale of 0.016 that is about 109 units.
    float width = 2 * Get<HotspotVR>()->distance * std::tan(glm::radians(imageFov / 2)) / canvas.LocalScale().x;
    // Changes of up to half a unit are ignored, which spares refitting the mark for tiny
    // movements.
    if (std::abs(width - mark->Disc().Size().x) > 0.5f) mark->WearPicture(size * (width / size.x), *holder);
}

} // namespace lumora
