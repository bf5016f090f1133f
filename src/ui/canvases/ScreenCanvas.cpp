#include "ui/canvases/ScreenCanvas.h"

#include "foundation/edition/Customization.h"
#include "foundation/ports/StateManager.h"
#include "ui/canvases/CanvasManager.h"
#include "ui/canvases/PanelCanvas.h"
#include "xr/devices/XRManager.h"

namespace lumora {

Rectangle& ScreenCanvas::Create(std::string name, int order, Object* parent) {
    Rectangle& canvas = PanelCanvas::Create(std::move(name), order, parent);
    auto& panels = *canvas.Get<PanelCanvas>();
    panels.screenOnly = true;
    panels.reference = CanvasManager::GetBrandScreenReference();
    canvas.GetObject().Add<ScreenCanvas>();
    canvas.GetObject().SetActive(Customization::Get().appSettings.useDefaultScreenCanvases);
    return canvas;
}

void ScreenCanvas::Update() {
    Get<Canvas>()->SetEnabled(!XRManager::vrActive || LumoraConfig::Get().buildForBrand == XRDeviceBrand::Standalone);
    for (auto& group : menuOnlyCanvasGroups)
        if (group) group->alpha = group->interactable = group->blocksRays = StateManager::IsMenu();
}

} // namespace lumora
