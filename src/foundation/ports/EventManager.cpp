#include "foundation/ports/EventManager.h"

namespace lumora {

void EventManager::Reset() {
    auto removeAll = [](auto&... events) { (events.RemoveAll(), ...); };
    removeAll(onTourStart, onTourConfigLoaded, onTourFailed, onTourImagesLoaded, onTourBeforeNodeChanged,
              onTourNodeChanged, onTourExtrasLoaded, onTourNodeFailed, onTourFullscreenEnter, onTourFullscreenExit,
              onTourTilesRequested, onTourTilesReady, onTourPlayerStateChanged, onTourVariableChanged, onVideoEvent,
              onWebEvent, onWebViewMessage, onGGInfoReady, onResetPanorama, onResetTour, onMenuShown, onMenuVoid,
              onMenuClosed, onGrayscaleChanged, onNextVisitor, onOpened, onMediaShown, onAuthorError, onAnalytics);
}

} // namespace lumora
