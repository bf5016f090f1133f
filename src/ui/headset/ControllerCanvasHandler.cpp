#include "ui/headset/ControllerCanvasHandler.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Listeners.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/Tween.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "ui/headset/MagnifyingGlass.h"
#include "ui/look/Look.h"
#include "xr/devices/InputHelper.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

static constexpr float canvasGlides = 0.5f;

static bool PointerIsHeld() {
    InputModality modality = ControllerHandler::Modality();
    return modality == InputModality::Controllers || modality == InputModality::Hands;
}

/// Whether the stick is in use for zooming or scrolling, or the hand has hold of something, such as a model.
static bool StickIsTaken() {
    auto* controller = ControllerHandler::PrimaryController();
    if (controller && controller->trigger == true) return true;
    auto* magnifier = MagnifyingGlass::Instance();
    auto& ray = ControllerHandler::activeRayInteractor;
    auto hit = ray ? Pointers::Get().Under(ray->pointer) : std::nullopt;
    return (magnifier && magnifier->IsActive()) || (hit && NearestListener<PointerScroll>(hit->object.Get()));
}

ControllerCanvasHandler& ControllerCanvasHandler::Build(const CameraRig& rig) {
    Object& holder = Object::Create("ControllerCanvas", *rig.offset);
    holder.SetLayer(Layer::NotMagnified);
    holder.SetLocalScale(0.001f);
    auto& handler = holder.Add<ControllerCanvasHandler>();
    Object& canvas = Canvas::CreateInWorld("Panels", {0, 0}, 1, &holder).GetObject();
    canvas.Get<Canvas>()->sortingLayer = SortingLayer::GUI;
    canvas.Get<Canvas>()->order = Look::ScreenOrder::InHand;
    handler.panelsCanvas = canvas.Add<CanvasGroup>();
    return handler;
}

void ControllerCanvasHandler::Start() {
    // A headset raises only one of these two events.
    for (auto* event : {&ControllerButtons::swipeEvent, &ControllerButtons::clickEvent})
        event->Add(*this, [this](auto direction) { ChangeLockPosition(direction); });
    Headset::Get().onController.Add(*this, [this](Side, bool connected) {
        if (connected) CheckForController();
    });
    Headset::Get().onPoses.Add(*this, [this] { UpdatePanelsHolder(); });
    // In a new place, a guide's tools come back to the controller.
    EventManager::onTourNodeChanged.Add(*this, [this](auto&, auto&) {
        if (GuidedSession::Get().Status().available) CanvasToController();
    });
}

void ControllerCanvasHandler::Update() {
    // When the present controller lies on the table and the other one points, the canvas changes over to that.
    if (!controller || !PointerIsHeld() || !controller->Active()) CheckForController();
    if (std::exchange(menuActive, StateManager::IsMenu()) != StateManager::IsMenu()) CanvasToController();
    if (!InputHelper::Ctrl() || !InputHelper::Alt()) return;
    if (InputHelper::KeyDown(Key::W)) CanvasToWorld();
    if (InputHelper::KeyDown(Key::C)) CanvasToController();
}

void ControllerCanvasHandler::CheckForController() {
    if (!PointerIsHeld()) return ControllerRemoved();
    if (controller == ControllerHandler::activeController) return;
    controller = ControllerHandler::activeController;
    GetControllerOffset();
    lockedToWorld = false;
    MoveCanvas(controllerOffsetPos, Euler(controllerOffsetRot), 1, 0);
    UpdatePanelsHolder();
}

void ControllerCanvasHandler::ControllerRemoved() {
    controller = nullptr;
    lockedToWorld = false;
}

void ControllerCanvasHandler::GetControllerOffset() {
    auto named = [](const char* part) { return ContainsIgnoringCase(AppInfo::appDevice, part); };
    if (named("neo")) {
        controllerOffsetPos = {0, 70, -250};
    } else if (named("g2 4k") || named("g3")) {
        controllerOffsetPos = {0, 170, 120};
        controllerOffsetRot = {30, 0, 0};
    }
}

void ControllerCanvasHandler::CanvasToController() {
    lockedToWorld = false;
    MoveCanvas(controllerOffsetPos, Euler(controllerOffsetRot), 1, canvasGlides);
}

void ControllerCanvasHandler::CanvasToWorld() {
    lockedToWorld = true;
    // The canvas is level, however the hand was turned.
    const Object& holder = GetObject();
    MoveCanvas(screenPos, glm::inverse(holder.Rotation()) * LookRotation(holder.Forward()), screenScale, canvasGlides);
}

void ControllerCanvasHandler::MoveCanvas(glm::vec3 place, const glm::quat& rotation, float scale, float seconds) const {
    Object& canvas = panelsCanvas->GetObject();
    Tween::Position(canvas, place, {.seconds = seconds});
    Tween::Rotation(canvas, rotation, {.seconds = seconds});
    Tween::Scale(canvas, glm::vec3(scale), {.seconds = seconds});
}

void ControllerCanvasHandler::ChangeLockPosition(ControllerButtons::SwipeDirection direction) {
    using enum ControllerButtons::SwipeDirection;
    constexpr double timeBetween = 0.1;
    if ((direction != Up && direction != Down) || StickIsTaken() || Time::Now() - lastSwipe < timeBetween) return;
    lastSwipe = Time::Now();
    if (direction == Down && lockedToWorld) CanvasToController();
    if (direction == Up && !lockedToWorld) CanvasToWorld();
}

/// The canvas has the same parent as the pointers, and is placed after they have got their new poses.
void ControllerCanvasHandler::UpdatePanelsHolder() const {
    if (!controller || lockedToWorld) return;
    GetObject().SetLocalPosition(controller->LocalPosition());
    GetObject().SetLocalRotation(controller->LocalRotation());
}

} // namespace lumora
