#include "foundation/ports/StateManager.h"

namespace lumora {

void StateManager::Reset() {
    appState.onChanged.RemoveAll();
    tourLoadPhase.onChanged.RemoveAll();
    fadeState.onChanged.RemoveAll();
    appState = AppState::Splash;
    tourLoadPhase = TourLoadPhase::Idle;
    fadeState = FadeState::Black;
}

} // namespace lumora
