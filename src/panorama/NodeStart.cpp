#include "panorama/NodeStart.h"

#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "hotspots/HotspotVR.h"
#include "scripts/LUMOCommands.h"
#include "scripts/ScriptReader.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <algorithm>

namespace lumora {

/// What a start script does again for a user who is back from a node that did not open: his marks are new. All else
/// that it did still holds, and what leads on would fail for ever.
static std::string WhatShowsMarks(std::string_view script) {
    static constexpr std::string_view kept[] = {"wait",      "show",     "hide",          "toggleshow", "showimage",
                                                "hideimage", "settitle", "checkvariable", "checkvalue", "runscript"};
    std::string again;
    for (auto& [name, parameters, isWhole] : ReadScript(script)) {
        if (name.starts_with("lumo.")) name.erase(0, 5);
        if (std::ranges::find(kept, name) == std::end(kept)) continue;
        size_t inner = name == "runscript" ? 0 : name.starts_with("check") ? 3 : parameters.size();
        for (; inner < parameters.size(); inner++)
            parameters[inner] = WhatShowsMarks(LUMOCommands::CleanParam(parameters[inner]));
        again += fmt::format("{}({});", name, Join(parameters, ","));
    }
    return again;
}

static std::string StartScript(const std::string& script) {
    return NodeState::cameBack ? WhatShowsMarks(script) : script;
}

/// Any of these hotspots may open another node: then the others are gone.
static void RunInitHotspots(const std::vector<HotspotVR*>& hotspots) {
    for (HotspotVR* hotspot : hotspots)
        if (!NodeState::cameBack && !hotspot->IsDestroyed() && ContainsIgnoringCase(hotspot->hotspotId, "_init"))
            hotspot->MyClick();
    if (!Customization::Get().appSettings.allowGameLogic) return;
    for (HotspotVR* hotspot : hotspots)
        if (!hotspot->IsDestroyed()) hotspot->RunScript(StartScript(hotspot->vrScriptOnStart));
}

void RunNodeStartActions(const std::string& nodeId) {
    GuidedSession::Unsent byTour(GuidedSession::Reach::ByTour);
    auto hotspots = NodeObjects::All<HotspotVR>();
    if (SkinLoadState::skinParsed) SkinEvents::RunSkin();
    SkinEvents::InvokeActionSourceDeferred("loaded"); // the node's marks hear it too
    SkinEvents::InvokeEvent("visited");
    std::string script = StartScript(TourState::NodeValues(nodeId)["userdata_custom_lumo_n_onstart"]);
    if (!script.empty()) VRScript::ExecuteCommands(nullptr, script, 0, "lumo_n_onstart");
    RunInitHotspots(hotspots);
}

} // namespace lumora
