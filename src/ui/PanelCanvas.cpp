#include "ui/PanelCanvas.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Display.h"
#include "tour/state/NodeObjects.h"

namespace lumora {

/// In a headset: metres away, metres for each unit, and how far below the eyes.
constexpr float distance = 2, unitSize = 0.00133f * distance, degreesBelow = 5;

static glm::vec3 RigPosition() { return NodeObjects::rig ? NodeObjects::rig->Position() : glm::vec3(0); }

Rectangle& PanelCanvas::Create(std::string name, int order, Object* parent) {
    Rectangle& canvas = Canvas::CreateOnScreen(std::move(name), order, parent);
    canvas.GetObject().Add<PanelCanvas>();
    return canvas;
}

void PanelCanvas::Start() { LateUpdate(); }

void PanelCanvas::LateUpdate() {
    if (inHeadset != standsInWorld) {
        standsInWorld = inHeadset;
        Get<Canvas>()->SetKind(standsInWorld ? Canvas::Kind::World : Canvas::Kind::Screen);
        Recentre();
    }
    if (!standsInWorld) return FitScreen();
    Camera* camera = Camera::Main();
    if (!camera) return;
    float seconds = float(Time::Delta());
    heading = rotationFollow.Step(heading, camera->GetObject().Rotation(), seconds);
    // A head that only sways leaves it where it is.
    constexpr float farAway = 0.5f;
    glm::vec3 now = camera->GetObject().Position() - RigPosition();
    if (rotationFollow.isReorienting || glm::distance(now, eyes) > farAway)
        eyes = glm::mix(now, eyes, std::exp(-rotationFollow.lerpSpeed * seconds));
    Place();
}

void PanelCanvas::Recentre() {
    Camera* camera = Camera::Main();
    if (!standsInWorld || !camera) return;
    heading = rotationFollow.Snap(camera->GetObject().Rotation());
    eyes = camera->GetObject().Position() - RigPosition();
    Place();
}

/// The whole reference is in view, whatever shape the window has.
void PanelCanvas::FitScreen() {
    glm::vec2 shape = glm::vec2(Display::Size()) / reference;
    Get<Canvas>()->SetReference(reference, shape.x < shape.y ? 0 : 1);
}

void PanelCanvas::Place() {
    Object& object = GetObject();
    object.SetLocalScale(unitSize);
    Get<Rectangle>()->SetSizeOffset(reference);
    object.SetRotation(heading);
    float below = distance * std::tan(glm::radians(degreesBelow));
    object.SetPosition(RigPosition() + eyes + heading * glm::vec3(0, -below, distance));
}

} // namespace lumora
