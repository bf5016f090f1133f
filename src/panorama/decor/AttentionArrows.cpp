/*
 * Leads the viewer's eye to a target with two fading arrows. Script commands set `target` through
 * AttentionOn and AttentionOff, a guide sets `focus` through SetFocus, and Update turns whichever
 * counts into an angle beside the view in each frame. From that angle it decides which arrow
 * shows, fades both and places the visible one. The arrows are built only when there is first
 * something to aim at.
 */
#include "panorama/decor/AttentionArrows.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Camera.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/values/ViewAngles.h"
#include "hotspots/areas/PolygonMesh.h"
#include "scripts/LUMOCommands.h"
#include "state/tour/TourState.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

/// Where an element is seen. The objects of areas and of what is pinned to the picture stand where the viewer does.
glm::vec3 MiddleOf(const Object& element) {
    Object* visual = element.Child("Visual");
    if (!visual) return element.Position();
    // An area's object would give no direction, so the middle of its polygon is taken.
    if (auto* area = visual->GetBelow<PolygonMesh>(true)) return area->Middle();
    auto* canvas = visual->GetBelow<Canvas>(true);
    return (canvas ? canvas->GetObject() : *visual).Position();
}

/// Whether a viewer must turn to the side to see what lies in this direction, `toRight` degrees beside the view.
bool IsBeyondSides(glm::vec3 direction, float toRight) {
    constexpr float seenInHeadset = 60, behind = 90;
    const Camera* camera = Camera::Main();
    float angle = std::abs(toRight);
    // Without a picture to measure by, the angle alone decides.
    if (XRManager::vrActive || !camera) return angle >= seenInHeadset;
    glm::vec3 place = camera->WorldToScreen(camera->GetObject().Position() + direction);
    // What lies ahead of a viewer who looks steeply up or down can still be behind the picture.
    return place.z <= 0 ? angle >= behind : place.x < 0 || place.x > camera->PixelSize().x;
}

} // namespace

AttentionArrows& AttentionArrows::Build() {
    using Parameters = LUMOCommands::Parameters;
    LUMOCommands::Takes takes{.opened = 2, .most = 2, .number = 1, .elements = 1};
    LUMOCommands::Add("attentionon", takes, [](ElementControl* caller, const Parameters& parameters) {
        // A missing or unreadable time becomes 0, which sets no timer.
        double seconds = parameters.size() > 1 ? ReadNumber(LUMOCommands::CleanParam(parameters[1])).value_or(0) : 0;
        auto targets = LUMOCommands::GetTargetElements(caller, parameters);
        // Commands can arrive while no instance exists, and then do nothing. Of several targets
        // the last one is taken.
        if (Instance() && !targets.empty()) The().AttentionOn(float(seconds), *targets.back());
    });
    LUMOCommands::Add("attentionoff", [](ElementControl*, const LUMOCommands::Parameters&) {
        if (Instance()) The().AttentionOff();
    });
    return Object::Create("AttentionArrows").Add<AttentionArrows>();
}

void AttentionArrows::Awake() {
    if (!Claim(*this)) return;
    EventManager::onResetPanorama.Add(*this, [this] { AttentionOff(); });
    // The next tour may have its own pictures for the arrows.
    EventManager::onResetTour.Add(*this, [this] { GetObject().DestroyChildren(); });
}

void AttentionArrows::BuildArrows() {
    constexpr float size = 72;
    // Above the darkness that surrounds a film.
    Rectangle& canvas = PanelCanvas::Create("Canvas", Look::ScreenOrder::Remote, &GetObject());
    canvas.Get<PanelCanvas>()->LockToHead();
    for (int right : {0, 1}) {
        Arrow& arrow = arrows[size_t(right)];
        Rectangle& place = Rectangle::Create(right ? "Right" : "Left", canvas, glm::vec2(size));
        arrow.group = place.GetObject().Add<CanvasGroup>();
        // Starts invisible, so that Update fades it in.
        arrow.group->alpha = 0;
        arrow.group->blocksRays = false;
        Rectangle& sign = Rectangle::Create("Sign", place).Fill();
        Look::AddPlate(sign, size / 2, Look::ink, 1, Look::edge).SetShadow(2, 8, Look::shade);
        Look::AddIcon("Icon", sign, right ? Look::Icon::forward : Look::Icon::back, size / 2,
                      Customization::Get().colorSettings.arrowDirection);
        arrow.sign = sign.GetObject();
        arrow.own = Rectangle::Create("Own", place).GetObject().Add<ImageView>();
        arrow.own->Load({TourState::Named(right ? "assets/arrow-right.png" : "assets/arrow-left.png")},
                        [&arrow](const ImageResult& image) {
                            // The tour's own picture replaces the plate once it has loaded;
                            // without one the plate stays. The longer side becomes 72, so a
                            // picture of 200 x 100 is shown at 72 x 36.
                            arrow.sign->SetActive(!image);
                            if (image)
                                arrow.own->Place().SetSizeOffset(image.size *
                                                                 (size / std::max(image.size.x, image.size.y)));
                        });
    }
}

void AttentionArrows::AttentionOn(float showTime, ElementControl& element) {
    // Ends the previous call first; otherwise its sound would go on, and its timer could cut this
    // one short.
    AttentionOff();
    if (showTime > 0) attentionOff = After(showTime, [this] { AttentionOff(); });
    // The place is taken once, so the arrows do not follow an element that moves later.
    target = MiddleOf(element.GetObject());
    targetElement = element;
    if (element.elementType == "Audio") element.Play();
}

void AttentionArrows::AttentionOff() {
    attentionOff.Stop();
    target.reset();
    // Emptying the reference first means that a repeated call, from the timer, a script or a
    // reset, stops the sound only once. A guide's `focus` is left alone here.
    if (auto element = std::exchange(targetElement, {}); element && element->elementType == "Audio") element->Stop();
}

void AttentionArrows::SetFocus(std::optional<glm::vec3> direction) { focus = direction; }

void AttentionArrows::Update() {
    constexpr float thresholdAngle = 30, fadeSpeed = 10;
    // Outside the tour there is no aim, which lets visible arrows fade out.
    std::optional<glm::vec3> aim = !StateManager::IsTour() ? std::nullopt : focus ? focus : target;
    // Without an aim, arrows that exist still need the rest of this method for their fading.
    if (!arrows[0].group && !aim) return;
    if (!arrows[0].group) BuildArrows();
    // The angle runs from +z towards +x, and the camera's pan counts the other way, hence the sum.
    // A target at 170 degrees with a pan of 30 gives 200, wrapped to -160: the shorter way is to
    // the left.
    float toRight = aim ? WrapSigned(glm::degrees(std::atan2(aim->x, aim->z)) + GetCameraPan()) : 0;
    // A script's target calls for an arrow from 30 degrees on, even if it is still in the picture;
    // a guide's must be out of sight.
    bool leads = aim && (focus ? IsBeyondSides(*aim, toRight) : std::abs(toRight) >= thresholdAngle);
    for (int right : {0, 1}) {
        bool shown = leads && (toRight > 0) == bool(right);
        CanvasGroup& group = *arrows[size_t(right)].group;
        // Covers a share of the remaining way: a sixth per frame at 60 frames a second. The limit
        // of 1 prevents overshooting when a frame takes longer than 0.1 seconds. As the way never
        // quite ends, the next line switches off what is nearly invisible.
        group.alpha = glm::mix(group.alpha, float(shown), std::min(float(Time::Delta()) * fadeSpeed, 1.f));
        group.GetObject().SetActive(group.alpha > 0.01f);
        // Repeated while shown, because the canvas may change its width.
        if (shown) PlaceArrow(*group.Get<Rectangle>(), right);
    }
}

/// On a screen the arrow stands at the edge; in a headset, where the eye still sees it sharply.
void AttentionArrows::PlaceArrow(Rectangle& arrow, bool right) {
    constexpr float fromEdge = 24, inHeadset = 380;
    // Counted from the middle: a canvas 1920 wide and an arrow of 72 give (1920 - 72) / 2 - 24 =
    // 900.
    float aside = XRManager::vrActive
                      ? inHeadset
                      : (arrow.GetObject().Parent()->Get<Rectangle>()->Size().x - arrow.Size().x) / 2 - fromEdge;
    arrow.SetPosition({right ? aside : -aside, 0});
}

} // namespace lumora
