#include "skin/types/SkinElementHotspot.h"

#include "engine/base/Texts.h"
#include "foundation/values/RecordValues.h"
#include "hotspots/HotspotModes.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/logic/SkinElementLogic.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinTriggers.h"
#include "state/skin/SkinVariables.h"

namespace lumora {

namespace {

struct HotspotScript {
    const char *key, *source;
};
constexpr HotspotScript hotspotScripts[] = {{"lumo_h_onclick", "click"},
                                            {"lumo_h_onclose", "close"},
                                            {"lumo_h_onenter", "enter"},
                                            {"lumo_h_onexit", "leave"},
                                            {"lumo_h_onstart", "nodechanged"}};

ElementHotspot ReadElementHotspot(const Record& data) {
    ElementHotspot hotspot{.dict = data,
                           .type = data["type"],
                           .id = data["id"],
                           .skinid = data["skinid"],
                           .title = data["title"],
                           .description = data["description"],
                           .target = data["target"],
                           .url = data["url"],
                           .customimage = data["customimage"],
                           .lumo_question = data["lumo_question"],
                           .pan = GetDictFloat(data, "pan"),
                           .tilt = GetDictFloat(data, "tilt"),
                           .distance = GetDictFloat(data, "distance"),
                           .distance3D = GetDictFloat(data, "distance3D"),
                           .fov = GetDictFloat(data, "fov"),
                           .customimagewidth = GetDictInt(data, "customimagewidth"),
                           .customimageheight = GetDictInt(data, "customimageheight"),
                           .use3D = data["use3D"] == "1"};
    hotspot.placeholders = {{"$(hid)", hotspot.id},
                            {"$(hSid)", hotspot.skinid},
                            {"$(hs)", hotspot.title},
                            {"$(hu)", hotspot.url},
                            {"$(r)", ""},
                            {"$(ht)", hotspot.target},
                            {"$(hd)", hotspot.description},
                            {"$(hc)", hotspot.customimage},
                            {"$(hap)", WriteNumber(hotspot.pan)},
                            {"$(hat)", WriteNumber(hotspot.tilt)}};
    return hotspot;
}

} // namespace

void SkinElementHotspot::SetHotspotValues(const Record& data, const std::string& nodeId) {
    SkinElement& element = Element();
    element.hotspot = std::make_unique<ElementHotspot>(ReadElementHotspot(data));
    element.hotspot->nodeId = nodeId;
    AddScriptActions(data);
    TakeVariables(data, nodeId);
    if (HotspotModes::node.IsOf(data)) targetNode = data["x_targetnode"];
    if (targetNode.empty()) return;
    element.active = SkinTriggers::data.nodeId == targetNode;
    SkinEvents::RegisterElementEvent(element, "nodechanged", "generic", [this] { NodeChanged(); });
}

void SkinElementHotspot::AddScriptActions(const Record& data) {
    for (auto [key, source] : hotspotScripts) {
        if (!HotspotVariables::DeclaredType(key)) HotspotVariables::Declare(key, VariableType::Text);
        // The link is written by the hotspot's variable, which the skin may change.
        if (!data[key].empty())
            SkinElementActions::Add(
                Element(), {.source = source, .type = "gotourl", .actionvalue = fmt::format("vrscript:$(*{})", key)});
    }
}

void SkinElementHotspot::TakeVariables(const Record& data, const std::string& nodeId) {
    ElementHotspot& hotspot = *Element().hotspot;
    ElementHotspot::Variables given;
    constexpr std::string_view prefix = "customvar_";
    for (auto& [key, value] : data) {
        if (!key.starts_with(prefix)) continue;
        std::string name = key.substr(prefix.size());
        auto* global = SkinVariables::GetVariable(name);
        auto type = global ? global->type : HotspotVariables::DeclaredType(name).value_or(VariableType::Text);
        given[Lower(name)] = CustomVariable::Make(name, type, value);
    }
    for (auto [key, source] : hotspotScripts)
        if (!data[key].empty()) given[key] = CustomVariable::Make(key, VariableType::Text, data[key]);
    hotspot.variables = HotspotVariables::Of(nodeId, hotspot.id, std::move(given));
    if (auto own = hotspot.variables->find("lumo_distance"); own != hotspot.variables->end())
        hotspot.distance = float(ReadNumber(own->second.textValue).value_or(0));
}

void SkinElementHotspot::InitElement() {
    // The template's place in the author's editor has no meaning for a hotspot.
    ElementPosition& position = Element().position;
    position.default_xposcss = position.default_yposcss = "0px";
    Element().SetPositionTransition("0px", "0px", position.anchor);
}

void SkinElementHotspot::NodeChanged() {
    SkinElement& element = Element();
    bool active = SkinTriggers::data.nodeId == targetNode;
    if (std::exchange(element.active, active) == active) return;
    for (SkinElement* below : GetObject().GetAllBelow<SkinElement>(true)) MarkLogicDirty(*below);
    if (element.elementActions) element.elementActions->HandleActions(active ? "activate" : "deactivate");
}

} // namespace lumora
