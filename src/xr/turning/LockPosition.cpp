#include "xr/turning/LockPosition.h"

#include "engine/xr/Headset.h"

namespace lumora {

// Runs with every new pose, so that no picture shows a step of the head.
void LockPosition::Start() {
    Headset::Get().onPoses.Add(*this, [this] { Lock(); });
}

void LockPosition::Lock() {
    if (enableDynamicLocking && ActiveAndEnabled() && cameraObject && cameraOffset)
        cameraOffset->SetLocalPosition(-(cameraOffset->LocalRotation() * cameraObject->LocalPosition()));
}

} // namespace lumora
