#include "panorama/NodeStart.h"

#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "hotspots/HotspotVR.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {

/// Any of these hotspots may open another node: then the others are gone.
static void RunInitHotspots(const std::vector<HotspotVR*>& hotspots) {
    for (HotspotVR* hotspot : hotspots)
        if (!NodeState::cameBack && !hotspot->IsDestroyed() && ContainsIgnoringCase(hotspot->hotspotId, "_init"))
            hotspot->MyClick();
    if (!Customization::Get().appSettings.allowGameLogic) return;
    for (HotspotVR* hotspot : hotspots)
        if (!hotspot->IsDestroyed()) hotspot->RunScript(hotspot->vrScriptOnStart);
}

void RunNodeStartActions(const std::string& nodeId) {
    GuidedSession::Unsent byTour(GuidedSession::Reach::ByTour);
    auto hotspots = NodeObjects::All<HotspotVR>();
    if (SkinLoadState::skinParsed) SkinEvents::RunSkin();
    SkinEvents::InvokeActionSourceDeferred("loaded"); // the node's marks hear it too
    SkinEvents::InvokeEvent("visited");
    if (NodeState::currentNodeId != nodeId) return; // the skin has led on
    // For a user who is back from a node that did not open, only the marks are new. What leads on would fail for ever.
    VRScript::onlyMarks = NodeState::cameBack;
    const std::string& script = TourState::NodeValues(nodeId)["userdata_custom_lumo_n_onstart"];
    if (!script.empty()) VRScript::ExecuteCommands(nullptr, script, 0, "lumo_n_onstart");
    RunInitHotspots(hotspots);
    VRScript::onlyMarks = false;
}

} // namespace lumora
