#include "skin/maps/SkinElementMarker.h"

#include "engine/base/Texts.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinActions.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/logic/SkinElementLogic.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinTriggers.h"
#include "state/tour/TourState.h"
#include "ui/canvases/Lifting.h"

#include <fmt/format.h>

namespace lumora {

namespace {

/// The usual looks of a map's markers: a dot that is gold for the current node and shows its title.
constexpr const char* markerElements = R"(
<element><id>*Marker</id><type>mark</type></element>
<element><id>*Pin</id><type>rectangle</type><width>10</width><height>10</height><handcursor>1</handcursor>
 <backgroundenabled>1</backgroundenabled><backgroundcolor>#ffffff</backgroundcolor>
 <borderwidth>3</borderwidth><borderradius>5</borderradius><bordercolor>#10272e</bordercolor>
 <logicblock><logicproperty>backgroundcolor</logicproperty><expression><newvalue>#ffcb47</newvalue>
  <condition><logictrigger>active</logictrigger><logiccomparison>equal</logiccomparison><comparevalue>true</comparevalue></condition>
 </expression></logicblock>
 <element><id>*PinTitle</id><type>text</type><text>$(ut)</text><anchor>4</anchor><y>-26</y><width>100</width><height>20</height>
  <visible>0</visible><permeable>1</permeable><autosize>1</autosize><fontsize>14</fontsize><textcolor>#ffffff</textcolor>
  <textalign>1</textalign><paddinglr>6</paddinglr><paddingtb>1</paddingtb>
  <backgroundenabled>1</backgroundenabled><backgroundcolor>#10272e</backgroundcolor><borderradius>8</borderradius>
  <logicblock><logicproperty>visible</logicproperty><expression><newvalue>true</newvalue>
   <condition><logictrigger>mouseoverparent</logictrigger><logiccomparison>equal</logiccomparison><comparevalue>true</comparevalue>
    <logicoperator>and</logicoperator></condition>
   <condition><logictrigger>placeholder</logictrigger><placeholdername>$(ut)</placeholdername><logiccomparison>notequal</logiccomparison></condition>
  </expression></logicblock>
 </element>
</element>)";

pugi::xml_node OwnMarkerElement(const char* type) {
    static pugi::xml_document document;
    if (!document.first_child()) document.load_string(markerElements);
    return document.find_child([&](auto& node) { return node.child_value("type") == std::string_view(type); });
}

bool LeadsOnByItself(const pugi::xml_node& element) {
    return element && element.select_node("action[source='click' and type='gotonext']");
}

} // namespace

void SkinElementMarker::Create(Rectangle& place, SkinElement& map, const std::string& nodeId,
                               const std::string& lookId) {
    SkinElement* element = SkinCreator::ProcessElement(OwnMarkerElement("mark"), place.GetObject(), &map);
    if (!element) return;
    auto& marker = *element->Get<SkinElementMarker>();
    marker.anchorControlledByMap = true;
    marker.normalLook = marker.FindLook(lookId);
    if (!marker.normalLook) marker.normalLook = OwnMarkerElement("rectangle");

    // The point about which its look turns lies on the map's place.
    ElementProperties look(marker.normalLook);
    for (const char* key : {"anchor", "center"})
        element->elementDict.Set(key, std::to_string(look.GetDictInt("center", 4)));
    for (const char* key : {"width", "height"})
        element->elementDict.Set(key, WriteNumber(look.GetDictFloat(key) + 2 * look.GetDictFloat("borderwidth")));
    element->elementDict.Set("nodeid", nodeId);
    SkinCreator::InitElementTree(*element);
}

pugi::xml_node SkinElementMarker::FindLook(const std::string& id) const {
    if (id.empty()) return {};
    if (auto found = SkinGlobals::skinXmlElementNodes.find(id); found != SkinGlobals::skinXmlElementNodes.end())
        return found->second;
    SkinCreator::ReportMistake(fmt::format("Markers are to look like the element \"{:.60}\", which doesn't exist", id));
    return {};
}

void SkinElementMarker::InitElement() {
    SkinElement& element = Element();
    // A look that contains its own marker would lead to endless copies.
    if (element.parentElement && element.parentElement->parentMarker)
        return SkinCreator::ReportMistake(
            fmt::format("The marker \"{}\" lies in another one, and stays empty", element.skin_id));

    nodeid = Replace(Replace(element.elementDict.GetDictString("nodeid"), "{", ""), "}", "");
    element.active = SkinTriggers::data.nodeId == nodeid;
    TakePlaceholders();
    if (!normalLook) normalLook = FindLook(element.elementDict.GetDictString("normalcloneid"));
    pugi::xml_node activeLook = FindLook(element.elementDict.GetDictString("activecloneid"));
    normalElement = CreateSubElement("Normal", normalLook);
    activeElement = CreateSubElement("Active", activeLook);
    if (!LeadsOnByItself(element.xmlNode) && !LeadsOnByItself(normalLook))
        SkinElementActions::Add(element, {.source = "click", .type = "gotonext", .actionvalue = "$(unode)"});
    // The action names the node by a placeholder, which is unknown until it runs.
    SkinActions::CheckLink(element, {.type = "gotonext", .actionvalue = nodeid});
    ShowStatus();
    SkinEvents::RegisterElementEvent(element, "nodechanged", "generic", [this] { UpdateStatus(); });
}

/// A map may make its markers after the skin has been told of the node.
void SkinElementMarker::Start() {
    if (SkinLoadState::skinLoaded) UpdateStatus();
}

void SkinElementMarker::TakePlaceholders() {
    auto& own = Element().hotspot = std::make_unique<ElementHotspot>();
    own->dict.Set("x_targetnode", nodeid);
    auto& values = own->placeholders = TourState::UserData(nodeid);
    values["$(unode)"] = nodeid;
    // Looks are often written as for hotspots.
    for (auto [alias, original] : {std::pair("$(hu)", "$(unode)"), {"$(hs)", "$(ut)"}, {"$(hd)", "$(ud)"}})
        values[alias] = std::string(values[original]);
    for (const char* token : {"$(ht)", "$(hap)", "$(hat)"}) values[token] = "";
}

/// The copy is set up with the marker's other children.
Ref<Object> SkinElementMarker::CreateSubElement(std::string name, const pugi::xml_node& look) {
    if (!look) return nullptr;
    Object& holder = Rectangle::Create(std::move(name), Element().Content()).Fill().GetObject();
    holder.SetSiblingIndex(0);
    SkinElement* copy = SkinCreator::ProcessElement(look, holder, &Element());
    if (!copy) return nullptr;
    // The original is often placed outside the view or hidden by its author.
    for (const char* key : {"x", "y", "usexposcss", "useyposcss"}) copy->elementDict.Set(key, "0");
    copy->elementDict.Set("visible", "1");
    return holder;
}

void SkinElementMarker::UpdateStatus() {
    SkinElement& element = Element();
    bool active = SkinTriggers::data.nodeId == nodeid;
    bool looksOld = std::exchange(element.active, active) != active;
    bool mustTell = std::exchange(activated, active) != active;
    if (!looksOld && !mustTell) return;
    ShowStatus();
    for (SkinElement* below : GetObject().GetAllBelow<SkinElement>(true)) MarkLogicDirty(*below);
    if (mustTell && element.elementActions) element.elementActions->HandleActions(active ? "activate" : "deactivate");
}

void SkinElementMarker::ShowStatus() {
    bool active = Element().active;
    if (activeElement) activeElement->SetActive(active);
    if (normalElement) normalElement->SetActive(!active || !activeElement);
    ComeToFront();
}

void SkinElementMarker::ComeToFront() {
    if (!anchorControlledByMap) return;
    Object& holder = *GetObject().Parent();
    if (Element().active) holder.MoveToLastSibling();
    // Keys go from marker to marker in the order of the tree, which must stay as it is meanwhile.
    bool raised = holder.Get<Canvas>();
    if (Element().mouseOver && !raised) LiftOverNeighbours(holder);
    if (!Element().mouseOver && raised) PutAmongNeighbours(holder);
}

} // namespace lumora
