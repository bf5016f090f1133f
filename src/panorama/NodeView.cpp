#include "panorama/NodeView.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Camera.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/values/RecordValues.h"
#include "panorama/FlatPicture.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/GazeControl.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// The heading of the viewer's look when the last node was left.
float yawAtLeaving = 0;

/// The heading in the world, positive to the right. When the object points straight up or down, only its right axis
/// still tells it.
float Yaw(const Object* object) {
    glm::vec3 right = object ? object->Right() : glm::vec3(1, 0, 0);
    return glm::degrees(std::atan2(-right.z, right.x));
}

const Object* Head() {
    Camera* main = Camera::Main();
    return main ? &main->GetObject() : nullptr;
}

float Number(std::string_view text) { return static_cast<float>(ReadNumber(text).value_or(0)); }

void SetFlatTilt(float tilt) {
    auto* xr = XRManager::Instance();
    if (Object* head = xr && !XRManager::vrActive ? xr->rig.head.Get() : nullptr)
        head->SetRotation(Euler(-std::clamp(tilt, -90.0f, 90.0f), Yaw(head), 0));
}

/// 0: the tour sets no field of view.
void SetFlatFov(float fov) {
    auto* xr = XRManager::Instance();
    if (!xr) return;
    if (fov <= 0) fov = xr->nonXrCameraFov;
    if (fov < 10 || fov > 170) Log::Warning("[NodeView] A field of view of {} degrees is out of range", fov);
    xr->SetCameraFov(std::clamp(fov, 10.0f, 170.0f), TourState::open.currentFovMode, true);
}

} // namespace

void NodeView::Remember() {
    yawAtLeaving = Yaw(Head());
    NodeState::currentRigPanTour = Yaw(NodeObjects::rig.Get());
}

void NodeView::Open(const std::string& nodeId, const std::string& target) {
    const Record& values = TourState::NodeValues(nodeId);
    // Tours count to the left, the world to the right.
    float oldNorth = NodeState::currentNorthPan;
    NodeState::SetNorth(-GetDictFloat(values, "view_pannorth"));

    auto parts = Split(target, "/");
    bool forward = parts[0] == "$fwd" || parts[0] == "$(fwd)", backward = parts[0] == "$bwd" || parts[0] == "$(bwd)";
    auto wanted = [&](size_t part, std::string_view key) {
        return parts.size() > part ? Number(parts[part]) : GetDictFloat(values, key);
    };
    // A headset is recentred when the splash ends, and then looks in the rig's direction.
    bool recentres = XRManager::VrInitialized() && !SplashController::splashFinished;
    float from = Yaw(recentres ? NodeObjects::rig.Get() : Head()), to = 0;
    std::optional<glm::vec2> flat = FlatPicture::HalfExtent(values);
    if (flat) {
        SetFlatTilt(0);
    } else if (forward || backward) {
        from = yawAtLeaving;
        to = from - oldNorth + NodeState::currentNorthPan + (backward ? 180 : 0);
    } else {
        to = -(target.empty() ? GetDictFloat(values, "view_start_pan") : Number(parts[0]));
        SetFlatTilt(wanted(1, "view_start_tilt"));
    }
    if (!flat) SetFlatFov(wanted(2, "view_start_fov"));

    if (Object* rig = NodeObjects::rig.Get()) {
        rig->SetRotation(Euler(0, to - from, 0) * rig->Rotation());
        NodeState::currentRigPanTour = Yaw(rig);
    }
    // The viewer has not chosen what now lies ahead.
    GazeControl::ExpectAnotherLook();
    if (flat) NodeObjects::Place(Object::Create("FlatPicture").Add<FlatPicture>(*flat).GetObject());
}

void NodeView::Level(const std::string& nodeId) {
    const Record& values = TourState::NodeValues(nodeId);
    glm::quat upright(1, 0, 0, 0);
    // A flat picture is shown as it is: the camera's tilt is part of it.
    if (!FlatPicture::HalfExtent(values))
        upright = Euler(-GetDictFloat(values, "input_levelingpitch"), 0, 0) *
                  Euler(0, 0, -GetDictFloat(values, "input_levelingroll")) *
                  Euler(0, GetDictFloat(values, "input_levelingpan"), 0);
    for (auto& holder : {NodeObjects::DummyLeft, NodeObjects::DummyRight})
        if (Object* cube = holder ? holder->Child("Panorama") : nullptr) cube->SetLocalRotation(upright);
}

} // namespace lumora
