#include "state/skin/SkinLoadState.h"

#include "state/skin/SkinEvents.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinTriggers.h"
#include "state/skin/SkinVariables.h"

namespace lumora {

void SkinLoadState::MarkSkinLoadSettled(bool success) {
    skinLoading = false;
    skinLoaded = success;
    skinLoadingError = !success;
    onSkinLoadSettled();
}

void SkinLoadState::ResetSkin() {
    skinLoading = skinLoaded = skinParsed = skinLoadingError = skinLoadingTextures = false;
    skinXmlState = skinJsState = SkinFileState::None;
    skinParseRootsTotal = skinParseRootsCreated = skinParseInitTotal = skinParseInitDone = 0;
    for (auto* text : {&skinPath, &skinFile, &tourPath, &tourFile}) text->clear();
    hotspotSkinIds.clear();
    nodesVisited.clear();
    nodesVisitOrder.clear();

    SkinEvents::Reset();
    SkinVariables::Reset();
    SkinPlaceholders::Reset();
    SkinTriggers::data = {};
}

} // namespace lumora
