#include "state/skin/SkinTriggers.h"

#include "engine/base/Texts.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/storage/FileKinds.h"
#include "state/skin/SkinEvents.h"
#include "state/tour/TourState.h"

#include <filesystem>

namespace lumora {

namespace {

int ModelType(const std::string& file) {
    std::string ending = LowerAscii(std::filesystem::path(file).extension().string());
    if (ending.empty()) return 0;
    if (FileKinds::Is(FileKinds::modelFormats, ending.substr(1))) return 1;
    return FileKinds::Is(FileKinds::splatFormats, ending.substr(1)) ? 2 : 0;
}

} // namespace

void SkinTriggers::SetTriggerData(const std::string& nodeId) {
    data.nodeId = nodeId;
    data.tags = TourState::NodeValues(nodeId)["userdata_tags"];
    data.nodescount = static_cast<int>(TourState::open.panoDict.size());
    if (!nodeId.empty()) {
        const TourState::Records& models = TourState::RecordsOf(TourState::open.modelDict, nodeId);
        std::string file = models.empty() ? "" : models.front()["file"];
        data.has3dModel = !file.empty();
        data.modelType = ModelType(file);
    }
    GuidedSession::Unsent byTour(GuidedSession::Reach::ByTour);
    for (auto* type : {"nodeid", "tags"}) SkinEvents::InvokeEvent(type);
    if (nodeId.empty()) return;
    for (auto* type : {"_3dmodel", "_3dmodeltype", "visited", "nodeonfloorplan", "numpoinths"})
        SkinEvents::InvokeEvent(type);
}

void SkinTriggers::FireTileLoadingStarted() {
    SkinEvents::InvokeEvent("loadingtiles");
    if (TourState::open.multiRes) SkinEvents::InvokeActionSourceDeferred("reloadlevels");
}

void SkinTriggers::FireTileLoadingEnded() {
    if (TourState::open.multiRes) SkinEvents::InvokeActionSourceDeferred("loadedlevels");
}

void SkinTriggers::FireLoadingEnded() {
    SkinEvents::InvokeEvent("loading");
    onLoadingEnded();
}

} // namespace lumora
