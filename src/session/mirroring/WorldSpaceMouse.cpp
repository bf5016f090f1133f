#include "session/mirroring/WorldSpaceMouse.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "engine/peers/NetworkManager.h"
#include "engine/pointers/Pointers.h"
#include "foundation/edition/Customization.h"
#include "session/LiveView.h"
#include "session/RemoteControl.h"
#include "ui/canvases/Fades.h"
#include "ui/look/Look.h"
#include "xr/devices/InputHelper.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

/// The size of a unit of the icon in metres, one metre before the eyes.
constexpr float iconUnit = 0.0004f;
constexpr float nearest = 0.5f, farthest = 9;

/// The edition's picture, or an arrow.
Object& BuildIcon(Object& parent) {
    const AppSettings& settings = Customization::Get().appSettings;
    Object& holder = Object::CreateInactive("MouseIcon", &parent);
    holder.SetLocalPosition({0, 0, 1});
    holder.SetLocalScale(iconUnit);
    Rectangle& canvas = holder.Add<Rectangle>();
    auto& drawn = holder.Add<Canvas>();
    drawn.SetKind(Canvas::Kind::World);
    drawn.sortingLayer = SortingLayer::GUI;
    drawn.amongScreens = true;
    holder.Add<CanvasGroup>().blocksRays = false;
    Rectangle& icon = Rectangle::Create("Icon", canvas, settings.mouseIconSize).SetPosition(settings.mouseIconOffset);
    if (TexturePtr picture = LoadEditionPicture(settings.mouseIcon)) {
        auto& shown = icon.GetObject().Add<Picture>();
        shown.SetTexture(picture);
        shown.SetTint(settings.mouseIconColor);
    } else {
        // The rim keeps the pointer visible before clouds and white walls.
        float size = settings.mouseIconSize.y, rim = size / 20;
        for (auto& [name, aside] : {std::pair("Rim1", glm::vec2(-1, -1)),
                                    {"Rim2", glm::vec2(-1, 1)},
                                    {"Rim3", glm::vec2(1, -1)},
                                    {"Rim4", glm::vec2(1, 1)}})
            Look::AddIcon(name, icon, Look::Icon::pointer, size, Look::ink).Place().SetPosition(rim * aside);
        Look::AddIcon("Arrow", icon, Look::Icon::pointer, size, settings.mouseIconColor);
    }
    return holder;
}

} // namespace

WorldSpaceMouse& WorldSpaceMouse::Build() { return Object::Create("WorldSpaceMouse").Add<WorldSpaceMouse>(); }

WorldSpaceMouse::WorldSpaceMouse() {
    CmdActivateHostMouse.Does([this](bool active) {
        if (Sender().IsHost()) mouseActive = active;
    });
}

void WorldSpaceMouse::Awake() {
    if (!Claim(*this)) return;
    SetEnabled(false); // disabled until there is a session
    SharePose(GetObject());
    mouseIconHolder = BuildIcon(GetObject());
}

/// The icon may have been destroyed before this.
void WorldSpaceMouse::OnDisable() {
    if (mouseIconHolder) mouseIconHolder->SetActive(false);
}

void WorldSpaceMouse::LateUpdate() {
    if (IsServer()) return mouseActive ? Place() : void();
    const PlayerScript* guide = GuideInSamePlace();
    mouseIconHolder->SetActive(mouseActive && mouseVisible && guide);
    glm::vec3 eye = GetObject().Position(), way = *mouseDistance * GetObject().Forward();
    if (guide && guide->pointHere) way = *guide->pointHere - eye;
    mouseIconHolder->SetPosition(eye + way);
    mouseIconHolder->SetLocalScale(iconUnit * glm::length(way));
    // The icon is upright for each viewer, however far up or down it is.
    if (Camera* camera = Camera::Main()) mouseIconHolder->SetRotation(LookRotation(way, camera->GetObject().Up()));
}

std::optional<glm::vec3> WorldSpaceMouse::PointedAt() {
    Camera* camera = Camera::Main();
    glm::vec2 mouse = InputHelper::MousePosition(), window = Display::Size();
    if (!camera || camera->covered || mouse.x < 0 || mouse.x > window.x || mouse.y < 0 || mouse.y > window.y) return {};
    auto hit = Pointers::Get().Under(PointerId::Mouse);
    float distance =
        hit && hit->distance > 0 ? std::clamp(hit->distance, nearest, farthest) : ControllerHandler::laserDistance;
    glm::vec3 eye = camera->GetObject().Position();
    return eye + distance * glm::normalize(camera->ScreenToWorld(mouse, 1) - eye);
}

void WorldSpaceMouse::Place() {
    // What lies over the screen stands elsewhere on the others'.
    auto hit = Pointers::Get().Under(PointerId::Mouse);
    bool isShared = LiveView::The().ShowsOwnPlace() && !(hit && hit->onScreen);
    auto point = isShared ? PointedAt() : std::nullopt;
    mouseVisible = point.has_value();
    if (!point) return;
    glm::vec3 eye = Camera::Main()->GetObject().Position(), way = *point - eye;
    GetObject().SetPosition(eye);
    GetObject().SetRotation(LookRotation(way));
    float next = glm::mix(*mouseDistance, glm::length(way), float(std::min(1.0, 20 * Time::Delta())));
    // Very small changes are not worth a message.
    if (std::abs(next - mouseDistance) > 0.01f) mouseDistance = next;
}

const PlayerScript* WorldSpaceMouse::GuideInSamePlace() const {
    auto* control = RemoteControl::Instance();
    PlayerScript* user = control->localPlayer.Get();
    for (PlayerScript* other : control->GetPlayers())
        if (other->isHost) return user && user->isJoined && user->IsWith(*other) ? other : nullptr;
    return nullptr;
}

} // namespace lumora
