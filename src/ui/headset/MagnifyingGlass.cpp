#include "ui/headset/MagnifyingGlass.h"

#include "engine/base/Clock.h"
#include "engine/scene/World.h"
#include "engine/ui/Interface.h"
#include "engine/ui/PointerPlace.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/ReadableNumber.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/preferences/Preferences.h"
#include "ui/look/Look.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

#include <algorithm>

namespace lumora {

/// In degrees a second.
static constexpr float lensZoomSpeed = 30;
/// The lens's size in units of the interface, without its border.
static constexpr float lensSize = 256;

/// The size of a unit in metres, one metre before the eyes. On a screen the lens keeps its number of pixels at any
/// zoom.
static float LensUnit(const Camera& viewer) {
    return XRManager::vrActive ? ViewDistances::headsetUnit : viewer.Window().size.y / 720;
}

void MagnifyingGlass::Build(const CameraRig& rig) {
    if (Customization::Get().appSettings.allowMagnifier && preferences.useMagnifier.Get())
        Object::Create("MagnifyingGlass").Add<MagnifyingGlass>(rig);
}

void MagnifyingGlass::Awake() {
    if (!Claim(*this)) return;
    ControllerButtons::gripButtonPress.Add(*this, [this] { Toggle(); });
    ControllerButtons::primaryButtonPress.Add(*this, [this] { ToggleFreeze(); });
    EventManager::onTourBeforeNodeChanged.Add(*this, [this](auto&, auto&) { Deactivate(); });
    // In a headset, nothing that opens could be clicked behind the lens.
    EventManager::onOpened.Add(*this, [this] { Deactivate(); });
    StateManager::appState.onChanged.Add(*this, [this](auto, auto) { Deactivate(); });
}

void MagnifyingGlass::Update() {
    constexpr float deadZone = 0.3f;
    ReadKeys();
    float push = ControllerButtons::PrimaryAxis.y;
    if (XRManager::vrActive && std::abs(push) > deadZone) AdjustZoom(-push * lensZoomSpeed * float(Time::Delta()));
}

void MagnifyingGlass::ReadKeys() {
    if (InputHelper::Shortcut(Key::M)) Toggle();
    if (InputHelper::Shortcut(Key::F)) ToggleFreeze();
    if (InputHelper::Shortcut(Key::P)) TogglePin();
    if (InputHelper::Typing() || InputHelper::CtrlOrCmd()) return;
    int outward = InputHelper::KeyHeld(Key::Minus) - InputHelper::KeyHeld(Key::Equals);
    AdjustZoom(float(outward) * lensZoomSpeed * float(Time::Delta()));
}

void MagnifyingGlass::Activate() {
    if (active || !ActiveAndEnabled() || !StateManager::IsTour()) return;
    active = true;
    currentFov = defaultFov;
    // The camera is not below the head: a frozen picture must not change when the head turns.
    camera = Object::Create("MagnifyGlassCamera", GetObject()).Add<Camera>();
    camera->target = std::make_shared<RenderTarget>(pictureSize, pictureSize);
    camera->depth = -10;
    camera->mask = rig.centre->mask & ~LayerBit(Layer::NotMagnified);
    if (Interface::viewIsFlat) camera->overlay.Add(*this, [this] { Interface::DrawOver(*camera); });
    BuildDisplay();
    ShowZoom();
    // The lens is placed after the last poses have been read, and before the cameras draw.
    placing = World::Get().At(
        Stage::Render, [this] { Place(); }, 0);
    ControllerHandler::DisableInteractor();
    fading->FadeTo(1, 0.3f);
    onActivated();
}

void MagnifyingGlass::BuildDisplay() {
    constexpr float rim = 5;
    display = Object::Create("MagnifyGlassDisplay", GetObject());
    display->SetLayer(Layer::NotMagnified);
    Rectangle& canvas = Canvas::CreateInWorld("MagnifyCanvas", glm::vec2(lensSize), 1, display.Get());
    DrawingOrder::Put(*canvas.Get<Canvas>(), {SortingLayer::GUI, Look::ScreenOrder::Lens});
    canvas.Get<Canvas>()->amongScreens = true;
    fading = canvas.GetObject().Add<CanvasGroup>();
    fading->alpha = 0;
    fading->interactable = fading->blocksRays = false;

    Rectangle& ring = Rectangle::Create("Border", canvas).Fill(-rim, -rim, -rim, -rim);
    border = Look::AddPlate(ring, lensSize / 2 + rim, Look::white, 2, Look::ink);
    auto& view = Rectangle::Create("MagnifiedView", canvas).Fill().GetObject().Add<Picture>();
    view.SetTexture(camera->target->Picture()).SetRadius(lensSize / 2);

    Rectangle& plate = Rectangle::Create("ZoomLabel", canvas).Pin({0.5f, 0}, {0, -48}, {76, 34});
    Look::AddSmallPlate(plate);
    labelFading = plate.GetObject().Add<CanvasGroup>();
    zoomLabel = Look::AddText("Text", plate, {}, Look::name, Look::white, AlignX::Centre);
}

void MagnifyingGlass::Deactivate() {
    if (!active) return;
    fading->FadeTo(0, 0.2f, [this] {
        Release();
        onDeactivated();
    });
}

void MagnifyingGlass::OnDisable() {
    if (active) Release();
}

void MagnifyingGlass::Release() {
    active = frozen = pinned = false;
    placing.End();
    labelLeaves.Stop();
    GetObject().DestroyChildren();
    ControllerHandler::EnableInteractor();
}

void MagnifyingGlass::ToggleFreeze() {
    if (!active) return;
    frozen = !frozen;
    border->SetTint(frozen ? Customization::Get().colorSettings.mainColor : Look::white);
}

void MagnifyingGlass::AdjustZoom(float deltaFov) {
    float wanted = std::clamp(currentFov + deltaFov, minFov, maxFov);
    if (!active || std::abs(wanted - currentFov) < 0.001f) return;
    currentFov = wanted;
    ShowZoom();
    onZoomChanged(currentFov);
    onMagnificationChanged(CurrentMagnification());
}

void MagnifyingGlass::ShowZoom() {
    zoomLabel->SetText(ReadableNumber(CurrentMagnification(), 1) + "x");
    labelFading->FadeTo(1, 0);
    labelLeaves.Stop();
    labelLeaves = After(2, [this] { labelFading->FadeTo(0, 0.3f); });
}

void MagnifyingGlass::Place() {
    const Camera* viewer = Camera::Main();
    if (!viewer) return;
    glm::vec3 head = rig.head->Position();
    if (!pinned) {
        glm::vec3 way = PlaceOfLens(*viewer) - head;
        display->SetPosition(head + way);
        // On a screen the lens is parallel to the screen: otherwise it would look oval near the edges.
        display->SetRotation(XRManager::vrActive ? LookRotation(way) : rig.head->Rotation());
        display->SetLocalScale(LensUnit(*viewer) * glm::dot(way, display->Forward()));
    }
    Object& eye = camera->GetObject();
    eye.SetPosition(head);
    if (!frozen) LookThroughLens(display->Position() - head);
    glm::vec2 half(lensSize / 2 * LensUnit(*viewer) / CurrentMagnification());
    camera->SetWindow({sight - half, 2.0f * half});
}

void MagnifyingGlass::LookThroughLens(glm::vec3 way) {
    Object& eye = camera->GetObject();
    if (XRManager::vrActive) {
        sight = glm::vec2(0);
        return eye.SetRotation(LookRotation(way, display->Up()));
    }
    // The lens shows a part of the screen as it is, so that the picture and the interface before it fit together.
    eye.SetRotation(rig.head->Rotation());
    glm::vec3 seen = glm::inverse(eye.Rotation()) * way;
    if (seen.z > 0) sight = glm::vec2(seen) / seen.z;
}

std::optional<Rect> MagnifyingGlass::PartOf(const Rectangle& plane) const {
    if (!active || !camera || !plane.GetObject().ActiveInScene()) return {};
    Rect window = Interface::PartOfWindow(*camera), local = plane.Local();
    glm::vec2 low(1e6f), high(-1e6f);
    for (glm::vec2 corner : {glm::vec2(0), glm::vec2(1)}) {
        PointerEvent event;
        event.position = window.min + corner * window.size;
        event.ray = camera->ScreenRay(corner * float(pictureSize));
        auto place = PlaceIn(plane, event);
        if (!place) return {};
        low = glm::min(low, *place);
        high = glm::max(high, *place);
    }
    Rect part{(low - local.min) / local.size, (high - low) / local.size};
    bool meets =
        glm::all(glm::lessThan(part.min, glm::vec2(1))) && glm::all(glm::greaterThan(part.Max(), glm::vec2(0)));
    return meets ? std::optional(part) : std::nullopt;
}

glm::vec3 MagnifyingGlass::PlaceOfLens(const Camera& viewer) const {
    constexpr float alongLaser = 0.4f;
    constexpr glm::vec3 besideGaze{0.3f, -0.2f, 1.5f};
    if (!XRManager::vrActive || ControllerHandler::MouseActive()) {
        // The lens stands beside the pointer, which can still click.
        glm::vec2 aside(0.075f * viewer.PixelSize().y, 0);
        return viewer.ScreenToWorld(InputHelper::MousePosition() + aside, 2);
    }
    auto& laser = ControllerHandler::activeLaserTransform;
    if (!laser || !ControllerHandler::activeLine) return rig.head->ToWorld(besideGaze);
    return laser->Position() + laser->Forward() * std::min(alongLaser, ControllerHandler::laserDistance / 2);
}

} // namespace lumora
