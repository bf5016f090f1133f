/*
 * Hangs a small plate with the pan for the next node below a mark; its label carries this
 * component, which reads the hotspot in Update.
 */
#include "hotspots/marks/ShowPanAngle.h"

#include "foundation/edition/LumoraConfig.h"
#include "ui/look/Look.h"

namespace lumora {

void ShowPanAngle::AddTo(HotspotVR& hotspot, const Object& mark) {
    if (!LumoraConfig::Get().useDebugHUD || hotspot.targetNodePan.empty()) return;
    Object& canvas = mark.GetBelow<Canvas>(true)->GetObject();
    Rectangle& plate = Rectangle::Create("PanAngle", canvas, {72, 28}).SetPosition({0, -52});
    Look::AddSmallPlate(plate).pointerTarget = false;
    Look::AddText("Text", plate, {}, Look::small, Look::mist, AlignX::Centre).GetObject().Add<ShowPanAngle>(hotspot);
}

void ShowPanAngle::Update() {
    // The pan is read anew each time, so a change shows.
    if (parentHotspot) Get<Label>()->SetText(parentHotspot->targetNodePan);
}

} // namespace lumora
