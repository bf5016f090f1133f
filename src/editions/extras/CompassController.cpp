/*
 * Holds a compass in the hand opposite the pointing one. Each frame LateUpdate chooses that side,
 * asks Anchor for an object to hold on to, and then either places the compass there or hides it.
 * The side whose own visuals are suppressed is remembered, so suppression is requested when the
 * side changes and cleared on hiding. BuildCompass makes the default model, whose needle turns
 * itself, while Compass turns a flat dial by the node's north.
 */
#include "editions/extras/CompassController.h"

#include "editions/extras/CompassNeedlePhysics.h"
#include "editions/extras/Toy.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/xr/Headset.h"
#include "state/tour/NodeState.h"
#include "xr/turning/PanoramaNorthAnchor.h"

namespace lumora {

static const char* const suppressionReason = "compass";

void CompassController::Awake() {
    if (!northReference) {
        northReference = Object::Create("North", GetObject());
        northReference->Add<PanoramaNorthAnchor>();
    }
    // Must follow the creation of the north reference, because the needle built here is given that
    // object.
    if (!compassVisual) compassVisual = BuildCompass(GetObject(), *northReference);
    compassVisual->SetActive(false);
}

void CompassController::LateUpdate() {
    PrimarySide primary = ControllerHandler::Primary();
    // Without a primary side this yields Left, but the next line then leaves the anchor null, so
    // the value is not used.
    PrimarySide side = primary == PrimarySide::Left ? PrimarySide::Right : PrimarySide::Left;
    Object* anchor = primary == PrimarySide::None ? nullptr : Anchor(side);
    anchor ? Place(*anchor, side) : Hide();
    DebugLogTick();
}

// Both sides must be tracked, not just the one asked for; losing the pointing hand hides the
// compass too. A modality that is neither hands nor controllers ends in null.
Object* CompassController::Anchor(PrimarySide side) const {
    auto* handler = ControllerHandler::Instance();
    if (!handler) return nullptr;
    // The hand that does not point is hidden, but can still hold the compass.
    auto& hands = Headset::Get().State().hands;
    bool bothHands = hands.left && hands.left->aim && hands.right && hands.right->aim;
    bool bothControllers = handler->IsSideActive(PrimarySide::Left) && handler->IsSideActive(PrimarySide::Right);
    if (!(ControllerHandler::Modality() == InputModality::Hands ? bothHands : bothControllers)) return nullptr;
    bool left = side == PrimarySide::Left;
    if (ControllerHandler::Modality() == InputModality::Controllers)
        return (left ? handler->leftController : handler->rightController).Get();
    if (ControllerHandler::Modality() != InputModality::Hands) return nullptr;
    const Ref<Object>& palm = left ? leftPalmAnchor : rightPalmAnchor;
    // A palm anchor from the settings wins over the tracked hand.
    return (palm ? palm : left ? handler->leftHandTracking : handler->rightHandTracking).Get();
}

// The offsets are written for the right side. For the left they are mirrored: x changes its sign,
// and so do the turns about y and z, while the tilt about x stays. A turn of (-35, 10, 0) becomes
// (-35, -10, 0).
void CompassController::Place(const Object& anchor, PrimarySide side) {
    bool onController = ControllerHandler::Modality() == InputModality::Controllers;
    glm::vec3 offset = onController ? controllerPositionOffset : handsPositionOffset;
    glm::vec3 turn = onController ? controllerRotationOffset : handsRotationOffset;
    if (side == PrimarySide::Left) {
        offset.x = -offset.x;
        turn = {turn.x, -turn.y, -turn.z};
    }
    compassVisual->SetPosition(anchor.ToWorld(offset));
    // Read from right to left: the model first turns about its own upright axis, then gets its
    // tilt, then follows the hand. In another order the north correction would swing the tilted
    // dial away from the eyes.
    compassVisual->SetRotation(anchor.Rotation() * Euler(turn) * NorthCorrection());
    if (!compassVisual->Active()) compassVisual->SetActive(true);
    // Stores the new side and compares the old one, so the request is made once per change and not
    // in each frame.
    if (std::exchange(suppressedSide, side) != side)
        ControllerHandler::The().SuppressInputVisuals(suppressionReason, side, InputSuppressionScope::All);
}

// Can be called repeatedly, also from OnDisable: once no side is suppressed, it returns before the
// handler is asked for.
void CompassController::Hide() {
    if (compassVisual && compassVisual->Active()) compassVisual->SetActive(false);
    if (std::exchange(suppressedSide, PrimarySide::None) == PrimarySide::None) return;
    if (auto* handler = ControllerHandler::Instance()) handler->ClearInputSuppression(suppressionReason);
}

// Compares two headings on the ground, where +z is 0 degrees and +x is 90. A viewer who looks
// along +x while north is +z gets 0 - 90 = -90. If either heading is unusable, the last result is
// kept, which is no turn at the start.
glm::quat CompassController::NorthCorrection() {
    Camera* camera = Camera::Main();
    if (!camera || !northReference) return lastNorthCorrection;
    glm::vec3 ahead = camera->GetObject().Forward(), north = northReference->Forward();
    ahead.y = north.y = 0;
    // A viewer who looks straight up or down has no compass direction.
    if (glm::dot(ahead, ahead) < 1e-6f || glm::dot(north, north) < 1e-6f) return lastNorthCorrection;
    float yaw = std::atan2(north.x, north.z) - std::atan2(ahead.x, ahead.z);
    return lastNorthCorrection = Euler(0, glm::degrees(yaw), 0);
}

void CompassController::DebugLogTick() {
    if (!debugLog || Time::Now() < nextLog) return;
    nextLog = Time::Now() + debugLogInterval;
    auto forward = [](const Object* object) { return LoggedVector(object ? object->Forward() : glm::vec3(0)); };
    auto angles = [](const glm::quat& rotation) { return LoggedVector(EulerAngles(rotation)); };
    const Camera* camera = Camera::Main();
    // The yaw shift is the stored one, so while the compass is hidden this shows the value of its
    // last placing.
    Log::Info("[CompassController DebugLogTick] modality={} primary={} camFwd={} northFwd={} yawShift={:.1f}° "
              "ctrlWorldEuler={} visualWorldEuler={} visualLocalEuler={}",
              NameOf(ControllerHandler::Modality()), NameOf(ControllerHandler::Primary()),
              forward(camera ? &camera->GetObject() : nullptr), forward(northReference.Get()),
              WrapSigned(EulerAngles(lastNorthCorrection).y), angles(GetObject().Rotation()),
              angles(compassVisual ? compassVisual->Rotation() : glm::quat(1, 0, 0, 0)),
              angles(compassVisual ? compassVisual->LocalRotation() : glm::quat(1, 0, 0, 0)));
}

void Compass::Update() { GetObject().SetLocalRotation(Euler(0, 0, NodeState::currentNorthPan)); }

Object& BuildCompass(Object& parent, Object& northReference) {
    constexpr Colour brass(0.85f, 0.62f, 0.25f, 1), paper(0.97f, 0.94f, 0.86f, 1), ink(0.20f, 0.22f, 0.26f, 1),
        red(0.82f, 0.15f, 0.13f, 1), white(0.93f, 0.94f, 0.95f, 1);
    Toy housing;
    housing.Paint(brass).Disc(glm::vec3(0), 0.045f, 0.012f).Ring({0, 0.013f, 0}, 0.042f, 0.006f);
    housing.Paint(paper).Disc({0, 0.005f, 0}, 0.039f, 0.0085f);
    // Marks all around the dial: longer ones for each quarter, and a red one for north.
    for (int mark = 0; mark < 24; mark++) {
        // Marks are 15 degrees apart, so each sixth one falls on a quarter: 0, 90, 180 and 270.
        float length = mark % 6 ? 0.004f : 0.009f;
        glm::quat turn = Euler(0, 15.f * float(mark), 0);
        // The centre moves inwards by half the length, so long and short marks end on the same
        // outer circle: 0.031 + 0.0045 and 0.0335 + 0.002 are both 0.0355.
        housing.Paint(mark ? ink : red)
            .Box(turn * glm::vec3(0, 0.0137f, 0.0355f - length / 2), {mark % 6 ? 0.0008f : 0.002f, 0.0004f, length},
                 turn);
    }
    Object& compass = housing.AddTo(parent, "Compass");

    Toy needle;
    // The red half lies along +z, the direction that the needle's physics turns to north.
    for (float side : {1.f, -1.f})
        needle.Paint(side > 0 ? red : white)
            .Tube({{{0, 0, 0}, 0.0032f}, {{0, 0, side * 0.014f}, 0.0022f}, {{0, 0, side * 0.028f}, 0.0004f}});
    needle.Paint(brass).Disc({0, 0, 0}, 0.0045f, 0.004f);
    // The needle must be a direct child of the compass, because its physics takes the parent's
    // rotation as that of the housing.
    Object& pivot = needle.AddTo(compass, "Needle");
    pivot.SetLocalPosition({0, 0.0175f, 0});
    pivot.Add<CompassNeedlePhysics>().northReference = northReference;
    return compass;
}

} // namespace lumora
