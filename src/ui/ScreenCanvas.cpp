/*
 * Create makes a panel canvas for flat screens, sized for the brand and active only if the
 * edition's settings want it, and Update decides whether it is drawn.
 */
#include "ui/ScreenCanvas.h"

#include "foundation/Customization.h"
#include "foundation/StateManager.h"
#include "ui/CanvasManager.h"
#include "ui/PanelCanvas.h"
#include "xr/XRManager.h"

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
    // While VR is active the canvas is off, except in a build for Standalone.
    Get<Canvas>()->SetEnabled(!XRManager::vrActive || LumoraConfig::Get().buildForBrand == XRDeviceBrand::Standalone);
    // The truth value serves as opacity too: 1 in the menu, 0 outside.
    for (auto& group : menuOnlyCanvasGroups)
        if (group) group->alpha = group->interactable = group->blocksRays = StateManager::IsMenu();
}

} // namespace lumora
