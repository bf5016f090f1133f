#include "skin/elements/SkinCanvasDiagnostics.h"

#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "state/skin/SkinLoadState.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void SkinCanvasDiagnostics::LogScreenCanvas(std::string_view label, const SkinCanvasHolder& holder) {
    Log::Info("[SkinCanvasDiag Screen] {} | Ref={:.0f}x{:.0f} | scaleFactor={:.3f} | logicalSize={:.0f}x{:.0f}", label,
              SkinGlobals::RootCanvas.x, SkinGlobals::RootCanvas.y, holder.GetCanvas().UnitScale(), holder.Size().x,
              holder.Size().y);
}

void SkinCanvasDiagnostics::LogWorldCanvas(std::string_view label, const SkinCanvasHolder& holder) {
    float scale = holder.Content().LocalScale().x;
    Log::Info("[SkinCanvasDiag World] {} | canvasPixelSize={:.0f}x{:.0f} | distance={:.3f} | localScale={:.5f} | "
              "worldWidth={:.4f}",
              label, holder.Size().x, holder.Size().y, holder.canvasDistance, scale, holder.Size().x * scale);
}

void SkinCanvasDiagnostics::LogAllSettled(std::string_view label) {
    Log::Info("[SkinCanvasDiag Settled] ===== {} | Screen={}x{} | XR.vrActive={} =====", label, Display::Size().x,
              Display::Size().y, XRManager::vrActive);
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
