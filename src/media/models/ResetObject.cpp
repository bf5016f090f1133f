#include "media/models/ResetObject.h"

#include "media/models/DragRigidBodyVR.h"

namespace lumora {

void ResetObject::Start() {
    Object& object = GetObject();
    auto& home = object.GetOrAdd<ResetPosRot>();
    object.GetOrAdd<DragRigidBodyVR>().onHeld.Add(home,
                                                  [&home](bool held) { held ? home.OnSelect() : home.OnSelectExit(); });
    home.SetHome(object.Position(), object.Rotation(), resetDelayTime, INFINITY);
    home.resetPosition = resetPosition;
    home.resetRotation = resetRotation;
}

} // namespace lumora
