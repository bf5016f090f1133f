#include "panorama/NodeStart.h"

#include "hotspots/scripts/VRScript.h"
#include "skin/state/SkinEvents.h"
#include "skin/state/SkinLoadState.h"
#include "tour/state/TourState.h"

namespace lumora {

void RunNodeStartActions(const std::string& nodeId) {
    if (SkinLoadState::skinParsed) SkinEvents::RunSkin();
    SkinEvents::InvokeEvent("visited");
    const std::string& script = TourState::NodeValues(nodeId)["userdata_custom_lumo_n_onstart"];
    if (!script.empty()) VRScript::ExecuteCommands(nullptr, script, 0, "lumo_n_onstart");
}

} // namespace lumora
