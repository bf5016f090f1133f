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
    if (auto* canvas = Get<Canvas>())
        canvas->SetEnabled(!XRManager::vrActive || LumoraConfig::Get().buildForBrand == XRDeviceBrand::Standalone);
    for (auto& object : menuOnlyCanvasGroups)
        if (auto* group = object ? &object->GetOrAdd<CanvasGroup>() : nullptr)
            group->alpha = group->interactable = group->blocksRays = StateManager::IsMenu();
}

} // namespace lumora
