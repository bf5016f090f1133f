#include "ui/canvases/PanelCanvas.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Display.h"
#include "engine/scene/World.h"
#include "state/tour/NodeObjects.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

glm::vec3 RigPosition() { return NodeObjects::rig ? NodeObjects::rig->Position() : glm::vec3(0); }
/// The rig's rotation without its tilt: for a viewer who lies down, panels stand on the horizon that the viewer sees.
glm::quat RigRotation() { return Euler(0, NodeObjects::rig ? EulerAngles(NodeObjects::rig->Rotation()).y : 0, 0); }

glm::vec3 PositionInRig(const Object& head) { return glm::inverse(RigRotation()) * (head.Position() - RigPosition()); }
glm::quat RotationInRig(const Object& head) { return glm::inverse(RigRotation()) * head.Rotation(); }

/// The point between the eyes: in a headset the main camera is the left eye.
const Object* Head() {
    if (auto* manager = XRManager::Instance()) return manager->rig.head.Get();
    return Camera::Main() ? &Camera::Main()->GetObject() : nullptr;
}

} // namespace

Rectangle& PanelCanvas::Create(std::string name, int order, Object* parent) {
    Rectangle& canvas = Canvas::CreateOnScreen(std::move(name), order, parent);
    canvas.Get<Canvas>()->sortingLayer = SortingLayer::GUI;
    canvas.GetObject().Add<PanelCanvas>();
    return canvas;
}

Rectangle& PanelCanvas::AddCover(std::string name, Rectangle& canvas) {
    // So wide that neither eye sees its edge.
    constexpr float beyond = 1000;
    Rectangle& cover = Rectangle::Create(std::move(name), canvas).Fill(-beyond, -beyond, -beyond, -beyond);
    PutBehindHands(cover, false);
    return cover;
}

void PanelCanvas::PutBehindHands(Rectangle& cover, bool behind) {
    // So near that nothing solid is in front of it; and as far as arms reach.
    float fromEyes = behind ? 1 : 0.25f;
    cover.SetDepth((fromEyes - distance) / unitSize);
}

void PanelCanvas::OnEnable() {
    // The step comes after the head's last pose has been read, and before the first camera draws.
    constexpr int order = 0;
    beforeRender = World::Get().At(
        Stage::Render, [this] { FollowHead(); }, order);
}

void PanelCanvas::LateUpdate() {
    if (standsInWorld != (XRManager::vrActive && !screenOnly)) {
        arrives = standsInWorld = !standsInWorld;
        Get<Canvas>()->SetKind(standsInWorld ? Canvas::Kind::World : Canvas::Kind::Screen);
        if (standsInWorld) Get<Rectangle>()->SetSizeOffset(usualSize);
    }
    if (!standsInWorld) FitScreen(*Get<Canvas>(), reference, uprightWidth);
}

void PanelCanvas::Recentre() {
    const Object* head = Head();
    if (!standsInWorld || !head) return;
    heading = rotationFollow.Snap(RotationInRig(*head));
    eyes = PositionInRig(*head);
    Place();
}

void PanelCanvas::LockToHead() {
    rotationFollow = {};
    degreesBelow = 0;
}

float PanelCanvas::HeightAt(float degrees) const {
    return (std::tan(glm::radians(degrees)) + std::tan(glm::radians(degreesBelow))) * distance / unitSize;
}

void PanelCanvas::FitScreen(Canvas& canvas, glm::vec2 reference, float uprightWidth) {
    // Down to this size a unit is still a pixel, and all panels fit. A little below it they shrink with the window.
    // What is still smaller is there to be watched, and shows what the usual window does.
    constexpr glm::vec2 smallest{800, 600}, smallestToRead{640, 480};
    glm::vec2 size = Display::Size();
    if (uprightWidth > 0 && size.y > size.x) {
        // A window with the shape of a phone has room below for what then doesn't fit side by side.
        constexpr float narrowest = 528, shapeOfPhone = 1.5f;
        if (size.y >= shapeOfPhone * size.x) uprightWidth = std::min(uprightWidth, std::max(size.x, narrowest));
        return canvas.SetReference({uprightWidth, size.y}, 0);
    }
    if (uprightWidth > 0 && glm::all(glm::greaterThanEqual(size, smallestToRead)))
        reference = glm::max(reference * glm::min(size, usualSize) / usualSize, glm::min(reference, smallest));
    glm::vec2 shape = size / reference;
    canvas.SetReference(reference, shape.x < shape.y ? 0 : 1);
}

void PanelCanvas::FollowHead() {
    if (!standsInWorld || !Head()) return;
    if (std::exchange(arrives, false) || !rotationFollow.useLerp) return Recentre();
    const Object& head = *Head();
    float seconds = float(Time::Delta());
    heading = rotationFollow.Step(heading, RotationInRig(head), seconds);
    // Small movements of the head leave the canvas in its place.
    constexpr float farAway = 0.5f, arrived = 0.02f;
    glm::vec3 now = PositionInRig(head);
    catchingUp = glm::distance(now, eyes) > (catchingUp ? arrived : farAway);
    if (rotationFollow.isReorienting || catchingUp)
        eyes = glm::mix(now, eyes, std::exp(-rotationFollow.lerpSpeed * seconds));
    Place();
}

void PanelCanvas::Place() {
    Object& object = GetObject();
    object.SetLocalScale(unitSize);
    object.SetRotation(RigRotation() * heading);
    glm::vec3 ahead(0, -HeightAt(0) * unitSize, distance);
    object.SetPosition(RigPosition() + RigRotation() * (eyes + heading * ahead));
}

} // namespace lumora
