/*
 * Keeps a canvas in the viewer's sight, fitted to the window or standing in the world before the
 * head. LateUpdate first settles which of the two applies, then calls FitScreen or FollowHead. The
 * direction and the eyes' position are stored relative to the camera rig, and Place turns them
 * into a place in the world, so the canvas goes along when the rig moves or turns.
 */
#include "ui/PanelCanvas.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Display.h"
#include "tour/state/NodeObjects.h"
#include "xr/XRManager.h"

namespace lumora {

namespace {

// Without a rig these give the origin and no turn, so places in the rig are places in the world.
glm::vec3 RigPosition() { return NodeObjects::rig ? NodeObjects::rig->Position() : glm::vec3(0); }
glm::quat RigRotation() { return NodeObjects::rig ? NodeObjects::rig->Rotation() : glm::quat(1, 0, 0, 0); }

glm::vec3 PositionInRig(const Object& head) { return glm::inverse(RigRotation()) * (head.Position() - RigPosition()); }
// Takes the rig's turn away: with the rig at 90 degrees and the head at 100, 10 remain.
glm::quat RotationInRig(const Object& head) { return glm::inverse(RigRotation()) * head.Rotation(); }

/// Between the eyes: in a headset the main camera is the left one.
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
    // So near that nothing solid stands before it, and so wide that no eye sees its edge.
    constexpr float fromEyes = 0.25f, beyond = 1000;
    Rectangle& cover = Rectangle::Create(std::move(name), canvas).Fill(-beyond, -beyond, -beyond, -beyond);
    // Place puts the canvas at `distance` from the eyes, so the difference leads back to 0.25
    // before them; dividing by `unitSize` turns it into canvas units.
    return cover.SetDepth((fromEyes - distance) / unitSize);
}

// Settles mode and place before the first frame's own LateUpdate.
void PanelCanvas::Start() { LateUpdate(); }

void PanelCanvas::LateUpdate() {
    // Changes the kind of canvas only when the wanted mode differs from the present one.
    if (standsInWorld != (XRManager::vrActive && !screenOnly)) FollowMode();
    if (!standsInWorld)
        FitScreen();
    else if (const Object* head = Head())
        FollowHead(*head);
}

void PanelCanvas::FollowMode() {
    standsInWorld = !standsInWorld;
    Get<Canvas>()->SetKind(standsInWorld ? Canvas::Kind::World : Canvas::Kind::Screen);
    Recentre();
}

void PanelCanvas::Recentre() {
    const Object* head = Head();
    // On a screen there is nothing to centre, and without a head the canvas stays where it was.
    if (!standsInWorld || !head) return;
    heading = rotationFollow.Snap(RotationInRig(*head));
    eyes = PositionInRig(*head);
    Place();
}

void PanelCanvas::LockToHead() {
    rotationFollow = {};
    // With 0 degrees HeightAt(0) is 0, and the canvas stands straight ahead.
    degreesBelow = 0;
}

float PanelCanvas::HeightAt(float degrees) const {
    // Canvas units from the middle up to a line of sight at this angle. The middle itself lies
    // `degreesBelow` under eye level: with 45 there, eye level is tan 45 = 1 times the distance
    // above it.
    return (std::tan(glm::radians(degrees)) + std::tan(glm::radians(degreesBelow))) * distance / unitSize;
}

/// The whole reference is in view, whatever shape the window has.
void PanelCanvas::FitScreen() {
    // The tighter side decides: for a reference of 1280 by 720, a window of 1280 by 1440 gives 1
    // and 2, so 0 is passed; 2560 by 720 gives 2 and 1, so 1 is.
    glm::vec2 shape = glm::vec2(Display::Size()) / reference;
    Get<Canvas>()->SetReference(reference, shape.x < shape.y ? 0 : 1);
}

void PanelCanvas::FollowHead(const Object& head) {
    if (!rotationFollow.useLerp) return Recentre();
    float seconds = float(Time::Delta());
    heading = rotationFollow.Step(heading, RotationInRig(head), seconds);
    // A head that only sways leaves it where it is.
    constexpr float farAway = 0.5f, arrived = 0.02f;
    glm::vec3 now = PositionInRig(head);
    // Two limits keep it from starting and stopping by turns: a sway of 0.3 does nothing, but a
    // move of 0.6 starts the catching up, which then goes on through 0.3 down to 0.02.
    catchingUp = glm::distance(now, eyes) > (catchingUp ? arrived : farAway);
    // The exponential makes the pace independent of the frame rate: two short frames leave the
    // same remainder as one of their joint length.
    if (rotationFollow.isReorienting || catchingUp)
        eyes = glm::mix(now, eyes, std::exp(-rotationFollow.lerpSpeed * seconds));
    Place();
}

void PanelCanvas::Place() {
    Object& object = GetObject();
    object.SetLocalScale(unitSize);
    if (Get<Rectangle>()->Size() != usualSize) Get<Rectangle>()->SetSizeOffset(usualSize);
    object.SetRotation(RigRotation() * heading);
    // A positive HeightAt(0) is how far eye level lies above the middle, so the canvas is lowered
    // by it.
    glm::vec3 ahead(0, -HeightAt(0) * unitSize, distance);
    object.SetPosition(RigPosition() + RigRotation() * (eyes + heading * ahead));
}

} // namespace lumora
