#include "skin/elements/SkinCanvasDiagnostics.h"

#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "foundation/edition/Customization.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "state/skin/SkinLoadState.h"
#include "xr/devices/XRManager.h"

namespace lumora {

static std::string ScreenMeasures() {
    constexpr float plainDensity = 96;
    return fmt::format("Screen={}x{} dpi={:.0f}", Display::Size().x, Display::Size().y,
                       plainDensity * Display::Density());
}

void SkinCanvasDiagnostics::LogScreenCanvas(std::string_view label, const SkinCanvasHolder& holder) {
    Log::Info("[SkinCanvasDiag Screen] {} | {} | Ref={:.0f}x{:.0f} | scaleFactor={:.3f} | logicalSize={:.0f}x{:.0f}",
              label, ScreenMeasures(), SkinGlobals::RootCanvas.x, SkinGlobals::RootCanvas.y,
              holder.GetCanvas().UnitScale(), holder.Size().x, holder.Size().y);
}

void SkinCanvasDiagnostics::LogWorldCanvas(std::string_view label, const SkinCanvasHolder& holder) {
    const AppSkinSettings& settings = Customization::Get().appSkinSettings;
    bool isHotspot = holder.canvasType == SkinCanvasHolder::CanvasType::Hotspot;
    float typeFactor = isHotspot ? settings.hotspotCanvasScaleFactor : settings.worldCanvasScaleFactor;
    float distance = holder.canvasDistance, scale = holder.Content().LocalScale().x, width = holder.Size().x;
    Log::Info("[SkinCanvasDiag World] {} | type={} | {} | Ref={:.0f}x{:.0f} | canvasPixelSize={:.0f}x{:.0f} "
              "| globalCanvasScale={:.5f} typeFactor={} distance={:.3f} "
              "| localScale={:.5f} | worldWidth={:.4f} angularFactor={:.5f}",
              label, isHotspot ? "Hotspot" : "Canvas", ScreenMeasures(), SkinGlobals::RootCanvas.x,
              SkinGlobals::RootCanvas.y, width, holder.Size().y, scale / distance / typeFactor, typeFactor, distance,
              scale, width * scale, width * scale / distance);
}

void SkinCanvasDiagnostics::LogAllSettled(std::string_view label) {
    Log::Info("[SkinCanvasDiag Settled] ===== {} | {} | XR.vrActive={} =====", label, ScreenMeasures(),
              XRManager::vrActive);
    for (auto* holder : SkinGlobals::WorldCanvasHolder->GetAllBelow<SkinCanvasHolder>()) {
        bool inWorld = holder->GetCanvas().GetKind() == Canvas::Kind::World;
        (inWorld ? LogWorldCanvas : LogScreenCanvas)(holder->GetObject().Name(), *holder);
    }
}

void SkinCanvasDiagnostics::LateUpdate() {
    bool loaded = SkinLoadState::skinLoaded && !SkinLoadState::skinLoading;
    if (!std::exchange(skinLoaded, loaded) && loaded) LogAllSettled("skin loaded");
}

} // namespace lumora
