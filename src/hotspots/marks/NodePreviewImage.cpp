/*
 * Chooses a preview for the node behind a mark and shows it in one of two ways. A sphere picture
 * loads at once, replaces the disc and then grows with the handler's states; otherwise a card is
 * built and loaded when the mark first leaves its normal state. Both ways report a picture that
 * cannot be had through TellOfFailure, and Update shrinks a grown ball when the selection moves to
 * another object.
 */
#include "hotspots/marks/NodePreviewImage.h"

#include "content/TellAuthor.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/marks/FacingCanvas.h"
#include "state/tour/TourState.h"
#include "ui/look/Look.h"

namespace lumora {

namespace {
// The order is fixed, since these numbers are what the preference and the "_preview=" markers
// hold.
enum PreviewKind { NoPreview, BestPreview, SpherePreview, FacePreview, PatternPreview };
/// The width of a round picture, and how many times as large it is under a pointer.
constexpr float ballSide = 56, ballGrown = 2.5f;
} // namespace

void NodePreviewImage::AddTo(HotspotVR& hotspot, HotspotMark& mark) {
    if (hotspot.x_mode != &HotspotModes::node) return;
    std::string wanted = preferences.nodePreviews.Get();
    // The preference is either a number or itself a pattern: "3" means FacePreview, while
    // "small/$(y).jpg" means PatternPreview and is used for the address. A marker on the hotspot
    // overrides the kind, the highest if there are several.
    int kind = ReadInteger(wanted).value_or(PatternPreview);
    for (int each = NoPreview; each <= PatternPreview; each++)
        if (hotspot.HasMarker(fmt::format("_preview={}", each))) kind = each;
    if (ReadInteger(wanted)) wanted = preferences.nodeThumbnails.Get();

    const Record& node = TourState::NodeValues(hotspot.x_targetnode);
    if (kind == BestPreview) kind = node["tilevrurl"].empty() ? FacePreview : SpherePreview;
    std::string address = kind == SpherePreview    ? node["tilevrurl"]
                          : kind == FacePreview    ? node["prev0url"]
                          : kind == PatternPreview ? Replace(wanted, "$(y)", hotspot.x_targetnode)
                                                   : "";
    if (address.empty()) return;
    auto& preview = hotspot.GetObject().Add<NodePreviewImage>();
    preview.mark = mark;
    preview.previewUrl = TourState::Named(address);
    preview.cropped = kind != PatternPreview;
    bool keepsItsLook = hotspot.hotspotType == HotspotType::Arrow || !hotspot.hotspotDict["customimage"].empty();
    if (kind == SpherePreview && !keepsItsLook) return preview.ShowSphere();
    mark.Handler().onState.Add(preview,
                               [&preview](auto state) { preview.ShowCard(state != Selectable::State::Normal); });
    // A card is fetched only when a pointer comes. Its author hears of a missing one before that.
    preview.search = Workers::Run([url = preview.previewUrl.Text()](auto) { return LocalFileMissing(url); });
    preview.search.Then([&preview](auto& missing) {
        if (missing && *missing) preview.TellOfFailure({Failure::Kind::Missing});
    });
}

void NodePreviewImage::TellOfFailure(const Failure& failure) {
    // The search for the file and the later load can both fail; the first report is enough.
    if (std::exchange(told, true)) return;
    TellAuthor("preview picture of the mark", Get<HotspotVR>()->hotspotId, previewUrl.Text(), failure);
}

void NodePreviewImage::ShowSphere() {
    constexpr float edge = 5;
    ball = Rectangle::Create("Preview", mark->Disc()).Fill();
    Plate& rim = Look::AddPlate(*ball, ballSide * ballGrown, Look::white, 2, Look::ink).SetShadow(2, 8, Look::shade);
    rim.pointerTarget = false;
    mark->LightUp(rim);
    // Hidden until the picture has come, so the mark keeps its disc meanwhile, and also if loading
    // fails.
    ball->GetObject().SetActive(false);
    picture = Rectangle::Create("Picture", *ball).Fill(edge, edge, edge, edge).GetObject().Add<ImageView>();
    picture->SetCover(true).SetRadius(ballSide * ballGrown).pointerTarget = false;
    picture->Load({.address = previewUrl, .animate = false, .retain = true}, [this](const ImageResult& image) {
        if (!image) return TellOfFailure(image.error);
        ball->GetObject().SetActive(true);
        mark->WearPicture(glm::vec2(ballSide), *ball);
        mark->Handler().onState.Add(*this, [this](auto state) { Grow(state != Selectable::State::Normal); });
    });
}

void NodePreviewImage::Grow(bool large) {
    // Starts from the present size, so that a turn halfway doesn't jump. The ball fills the disc,
    // and WearPicture sets the disc's size, from 56 up to 140.
    Tween::Float(*this, "zoom", ball->Size().x, large ? ballGrown * ballSide : ballSide, {.seconds = 0.25f},
                 [this](float now) { mark->WearPicture(glm::vec2(now), *ball); });
}

/// While keys go from mark to mark, the one on which the mouse has come to rest must not cover its neighbours.
void NodePreviewImage::Update() {
    Object* now = Pointers::Get().Selected();
    if (selected == now) return;
    selected = now;
    if (now && ball && ball->Size().x > ballSide) Grow(false);
}

void NodePreviewImage::LoadCard() {
    constexpr float side = 216, edge = 6;
    // The card exists before its picture has come, so later calls of ShowCard don't start a second
    // load.
    card = Rectangle::Create("Preview", mark->Facing());
    Look::AddSmallPlate(*card).pointerTarget = false;
    card->GetObject().SetActive(false);
    picture = Rectangle::Create("Picture", *card).Fill(edge, edge, edge, edge).GetObject().Add<ImageView>();
    picture->SetCover(true).SetRadius(8).pointerTarget = false;
    picture->Load({.address = previewUrl, .animate = false, .retain = true}, [this](const ImageResult& image) {
        if (!image) return TellOfFailure(image.error);
        glm::vec2 shape = cropped ? glm::vec2(3, 2) : image.size;
        // The longer side becomes 216 plus the edges: a cropped picture gives 228 by 156, one of
        // 400 by 800 gives 120 by 228.
        card->SetSizeOffset(shape * (side / std::max(shape.x, shape.y)) + 2 * edge);
        // The pointer may have left during the load, so the last known state decides.
        ShowCard(hovered);
    });
}

/// The card opens above its mark. Where the screen ends, it opens below or is moved inwards.
void NodePreviewImage::ShowCard(bool shown) {
    constexpr float gap = 16, fromEdge = 12, arrowsName = 108;
    hovered = shown;
    if (!card) return shown ? LoadCard() : void();
    card->GetObject().SetActive(shown && picture->GetTexture());
    glm::vec2 half = card->Size() / 2.f;
    bool arrow = Get<HotspotVR>()->hotspotType == HotspotType::Arrow;
    glm::vec2 place(0, half.y + (arrow ? arrowsName : mark->Disc().Size().y / 2 + gap));
    if (auto view = mark->Facing().Get<FacingCanvas>()->View()) {
        // A card that would pass the upper end is mirrored below the mark. Sideways it moves just
        // far enough, and the left end wins if both are too near.
        if (place.y + half.y + fromEdge > view->Max().y) place.y = -place.y;
        place.x = std::max(std::min(0.f, view->Max().x - fromEdge - half.x), view->min.x + fromEdge + half.x);
    }
    card->SetPosition(place);
}

} // namespace lumora
