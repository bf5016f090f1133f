#include "ui/canvases/ViewAids.h"

#include "ui/canvases/TiltOnRecenter.h"
#include "xr/turning/HandSweepRotation.h"
#include "xr/turning/PanoramaNorthAnchor.h"
#include "xr/turning/SwipeRotate.h"

namespace lumora {

void BuildViewAids(const CameraRig& rig) {
    auto& turning = rig.rig->Add<SwipeRotate>();
    // A hand pushes the panorama: the part at the hand's side comes to the front.
    auto& sweeps = rig.rig->Add<HandSweepRotation>();
    sweeps.onLeftHandSweep.Add(turning, [&turning] { turning.RotateLeft(); });
    sweeps.onRightHandSweep.Add(turning, [&turning] { turning.RotateRight(); });
    TiltOnRecenter::Build(rig);
    Object::Create("NorthAnchor").Add<PanoramaNorthAnchor>();
}

} // namespace lumora
