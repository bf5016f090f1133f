#include "panorama/NodeView.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Camera.h"
#include "foundation/RecordValues.h"
#include "tour/state/NodeObjects.h"
#include "tour/state/NodeState.h"
#include "tour/state/TourState.h"

namespace lumora {

namespace {

float Yaw(const Object* object) { return object ? EulerAngles(object->Rotation()).y : 0; }

const Object* Head() {
    Camera* main = Camera::Main();
    return main ? &main->GetObject() : nullptr;
}

} // namespace

void NodeView::Remember() {
    NodeState::clickViewPan = Yaw(Head());
    NodeState::currentRigPanTour = Yaw(NodeObjects::rig.Get());
}

void NodeView::Open(const std::string& nodeId, const std::string& target) {
    const Record& values = TourState::NodeValues(nodeId);
    // Tours count to the left, the world to the right.
    float oldNorth = NodeState::currentNorthPan;
    NodeState::currentNorthPan = -GetDictFloat(values, "view_pannorth");

    auto parts = Split(target, "/");
    bool forward = parts[0] == "$fwd" || parts[0] == "$(fwd)", backward = parts[0] == "$bwd" || parts[0] == "$(bwd)";
    float from = Yaw(Head()), to = 0;
    if (forward || backward) {
        from = NodeState::clickViewPan;
        to = from - oldNorth + NodeState::currentNorthPan + (backward ? 180 : 0);
    } else if (target.empty())
        to = -GetDictFloat(values, "view_start_pan");
    else
        to = -static_cast<float>(ReadNumber(parts[0]).value_or(0));

    if (Object* rig = NodeObjects::rig.Get()) {
        rig->SetRotation(rig->Rotation() * Euler(0, to - from, 0));
        NodeState::currentRigPanTour = Yaw(rig);
    }
}

void NodeView::Level(const std::string& nodeId) {
    const Record& values = TourState::NodeValues(nodeId);
    glm::quat upright = Euler(-GetDictFloat(values, "input_levelingpitch"), 0, 0) *
                        Euler(0, 0, -GetDictFloat(values, "input_levelingroll")) *
                        Euler(0, GetDictFloat(values, "input_levelingpan"), 0);
    for (auto& holder : {NodeObjects::DummyLeft, NodeObjects::DummyRight})
        if (Object* cube = holder ? holder->Child("Panorama") : nullptr) cube->SetLocalRotation(upright);
}

} // namespace lumora
