#include "services/diagnostics/LoadTimeline.h"

#include "engine/base/Clock.h"
#include "engine/base/DiagTimer.h"
#include "engine/scene/Object.h"
#include "foundation/ports/EventManager.h"
#include "images/DecodingRoom.h"

namespace lumora {

void LoadTimeline::Build() {
#ifdef LUMO_DIAG
    Object::Create("LoadTimeline").Add<LoadTimeline>();
#endif
}

void LoadTimeline::Awake() {
    EventManager::onTourBeforeNodeChanged.Add(*this, [](auto&, auto&) { DIAG(BeginLoadProfile()); });
    EventManager::onTourTilesReady.Add(*this, [] { DIAG(Mark("TilesReady")); });
    EventManager::onTourExtrasLoaded.Add(*this, [](auto&, auto&) { DIAG(EndLoadProfile()); });
}

void LoadTimeline::Update() {
    DIAG(SampleLoadFrame(Time::UnscaledDelta() * 1000, DecodingRoom::Decoded(), DecodingRoom::InUse()));
}

/// A walk ends right after its last node, and only the next load would write that one's frames.
void LoadTimeline::OnQuit() { DIAG(BeginLoadProfile()); }

} // namespace lumora
