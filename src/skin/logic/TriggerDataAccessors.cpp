/*
 * Answers conditions about the player, view, tour, node and element from one constant table. Each
 * row ties a name to the way its changes become known and to a plain function that computes the
 * value on demand, so nothing is cached here. Find hands out a pointer into the table, and the
 * row's function is then called with the asking element, which may be null. The functions read
 * shared state such as TourState, NodeState, SkinTriggers and the camera, so an answer is only as
 * current as that state at the time of the call.
 */
#include "skin/logic/TriggerDataAccessors.h"

#include "engine/xr/DeviceServices.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/values/ViewAngles.h"
#include "media/sound/AudioManager.h"
#include "skin/elements/SkinElement.h"
#include "skin/types/SkinElementCloner.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinTriggers.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "xr/devices/XRManager.h"

#include <algorithm>

namespace lumora {

namespace {

using Asker = const SkinElement*;

// The constant is a template argument, so each one becomes a function of its own that fits the
// table's plain function pointer.
template <auto value> ComparedValue Fixed(Asker) { return value; }
// Hands the number over as a float, like the other numeric rows: FixedNumber<1280> gives 1280.0.
template <int value> ComparedValue FixedNumber(Asker) { return float(value); }

// Null without an element, outside a hotspot, or when the parent hotspot holds no data, so callers
// must test the result.
const ElementHotspot* HotspotOfAsker(Asker element) {
    return element && element->parentHotspot ? element->parentHotspot->hotspot.get() : nullptr;
}

// The order decides: a marker wins over a clone and a clone over a hotspot. The element's own flag
// counts only when it has none of these parents.
ComparedValue GetActiveState(Asker element) {
    if (!element) return false;
    if (element->parentMarker) return element->parentMarker->active;
    if (element->parentClone) return element->parentClone->CloneActive();
    return element->parentHotspot ? element->parentHotspot->active : element->active;
}

// Looks for the node that the element leads to. A marker's target replaces the clone's node, even
// by an empty text, while a hotspot's target is used only if no node is known by then. If all of
// them are empty, the current node is tested.
ComparedValue GetVisitedState(Asker element) {
    std::string node = element && element->parentClone ? element->parentClone->currentNode : "";
    if (element && element->parentMarker && element->parentMarker->hotspot)
        node = element->parentMarker->hotspot->dict["x_targetnode"];
    if (auto* hotspot = HotspotOfAsker(element); hotspot && node.empty()) node = hotspot->dict["x_targetnode"];
    return SkinLoadState::nodesVisited.contains(node.empty() ? NodeState::currentNodeId : node);
}

// The count comes from the cloner found above the element, and is 0 without one.
ComparedValue GetClonerCount(Asker element) {
    auto* cloner = element ? element->GetObject().GetAbove<SkinElementCloner>(true) : nullptr;
    return float(cloner ? cloner->CloneCount() : 0);
}

float FovOfTour() { return GetCameraFov(TourState::open.currentFovMode); }

// Treats the differences in pan and tilt as sides of a flat right triangle and accepts a distance
// of up to a tenth of the field of view. At a field of view of 90 the limit is 9: offsets of 5 and
// 7 give about 8.6 and count as centred, 6 and 7 give about 9.2 and do not.
ComparedValue GetIsHotspotCenter(Asker element) {
    auto* hotspot = HotspotOfAsker(element);
    if (!hotspot) return false;
    // Pan is an angle, so its difference is wrapped. Otherwise two directions just either side of
    // the seam would seem almost a full turn apart.
    return std::hypot(WrapSigned(GetCameraPan() - hotspot->pan), hotspot->tilt - GetCameraTilt()) <= FovOfTour() / 10;
}

// The test is whether an attitude can be read at all. Three rows share it, so availability and
// activity are not told apart.
ComparedValue HasGyroscope(Asker) { return DeviceServices::Get().Attitude().has_value(); }

// Goes by the brand that the build is for, not by the hardware. Since vrActive can change while
// the tour runs, the rows that use this are marked WithEvent and not Never.
ComparedValue IsHeldInHand(Asker) {
    XRDeviceBrand brand = LumoraConfig::Get().buildForBrand;
    return (brand == XRDeviceBrand::Cardboard || brand == XRDeviceBrand::Tablet) && !XRManager::vrActive;
}

// A map is a floor plan exactly when its type is "file"; other types, even an empty one, count as
// online maps. Comparing with the template argument lets one loop serve both questions, and a tour
// without maps answers false to both.
template <bool floorPlan> ComparedValue HasMapOfKind(Asker) {
    for (auto& [id, map] : TourState::open.mapsDict)
        if ((map["type"] == "file") == floorPlan) return true;
    return false;
}

// Uses the same node id as the "nodeid" row, whereas "visited" falls back to
// NodeState::currentNodeId.
ComparedValue IsNodeOnFloorPlan(Asker) {
    return !TourState::RecordsOf(TourState::open.mapCoordsDict, SkinTriggers::data.nodeId).empty();
}

// The flag is chosen at compile time by a pointer to a member, so the function keeps the signature
// that the table needs.
template <bool SkinElement::*state> ComparedValue OwnState(Asker element) { return element && element->*state; }
// A missing element or parent is passed on as null, which OwnState turns into false.
template <bool SkinElement::*state> ComparedValue ParentState(Asker element) {
    return OwnState<state>(element ? element->parentElement.Get() : nullptr);
}

// No element, no clone and an unknown token all give an empty text, so a condition cannot tell
// them from an empty tag.
ComparedValue OfClone(Asker element, std::string_view token) {
    auto* value = element && element->parentClone ? element->parentClone->placeHolders.Find(token) : nullptr;
    return value ? *value : std::string();
}

using Value = ComparedValue;
// Find returns the first match, so names must stay unique. A new row must choose the kind of
// change that fits its source: pan can move at any time and is asked in each frame, while Never
// offers logic no way to learn of a later change. The lambdas must not capture anything, or they
// would not convert to function pointers.
constexpr Trigger allTriggers[] = {
    // The player. Skins choose their layout for phones by its width: they always get that for a desktop.
    {"playerwidth", Trigger::Never, FixedNumber<1280>},
    {"playerheight", Trigger::Never, FixedNumber<1280>},
    {"playeraspectratio", Trigger::Never, FixedNumber<1>},
    {"viewmode", Trigger::Never, FixedNumber<0>},
    {"viewstate", Trigger::Never, FixedNumber<0>},
    {"polymode", Trigger::Never, FixedNumber<1>},
    {"projection", Trigger::Never, FixedNumber<4>},
    {"browser", Trigger::Never, FixedNumber<0>},
    {"fullscreen", Trigger::Never, Fixed<true>},
    {"vravailable", Trigger::Never, Fixed<true>},
    {"autorotating", Trigger::Never, Fixed<false>},
    {"gyro", Trigger::Never, HasGyroscope},
    {"gyroactive", Trigger::Never, HasGyroscope},
    {"gyroavailable", Trigger::Never, HasGyroscope},
    {"host", Trigger::Never, [](Asker) { return Value(); }},
    {"os", Trigger::Never,
     [](Asker) { return Value(AppInfo::userDeviceOs.substr(0, AppInfo::userDeviceOs.find(' '))); }},
    {"ismobile", Trigger::WithEvent, IsHeldInHand},
    {"hastouch", Trigger::WithEvent, IsHeldInHand},
    {"vractive", Trigger::WithEvent, [](Asker) { return Value(XRManager::vrActive); }},
    {"soundspermitted", Trigger::Always, [](Asker) { return Value(AudioManager::GetMainVolume() > 0.01f); }},
    // The view.
    {"pan", Trigger::Always, [](Asker) { return Value(GetCameraPan()); }},
    {"tilt", Trigger::Always, [](Asker) { return Value(GetCameraTilt()); }},
    {"fov", Trigger::Always, [](Asker) { return Value(FovOfTour()); }},
    // The tour.
    {"istour", Trigger::Never, [](Asker) { return Value(SkinTriggers::data.IsTour()); }},
    {"nodescount", Trigger::Never, [](Asker) { return Value(float(SkinTriggers::data.nodescount)); }},
    {"numtranslations", Trigger::Never, [](Asker) { return Value(float(ProjectTranslation::tourLanguages.Size())); }},
    {"hassounds", Trigger::Never, [](Asker) { return Value(TourState::open.tourDict["hassounds"] == "1"); }},
    {"hasfloorplan", Trigger::Never, HasMapOfKind<true>},
    {"hasmap", Trigger::Never, HasMapOfKind<false>},
    {"language", Trigger::WithEvent, [](Asker) { return Value(ProjectTranslation::GetCurrentLanguage()); }},
    // The node.
    {"nodeid", Trigger::WithEvent, [](Asker) { return Value(SkinTriggers::data.nodeId); }},
    {"tags", Trigger::WithEvent, [](Asker) { return Value(SkinTriggers::data.tags); }},
    {"nodeonfloorplan", Trigger::WithEvent, IsNodeOnFloorPlan},
    {"_3dmodel", Trigger::WithEvent, [](Asker) { return Value(SkinTriggers::data.has3dModel); }},
    {"_3dmodeltype", Trigger::WithEvent, [](Asker) { return Value(float(SkinTriggers::data.modelType)); }},
    {"numpoinths", Trigger::WithNode, [](Asker) { return Value(float(SkinTriggers::data.numpoinths)); }},
    {"loading", Trigger::Always, [](Asker) { return Value(NodeState::nodesLoading); }},
    {"loadingtiles", Trigger::Always, [](Asker) { return Value(!NodeState::texturesLoaded); }},
    // The element.
    {"mouseover", Trigger::WithElement, OwnState<&SkinElement::mouseOver>},
    {"mousedown", Trigger::WithElement, OwnState<&SkinElement::mouseDown>},
    {"mouseoverparent", Trigger::WithElement, ParentState<&SkinElement::mouseOver>},
    {"mousedownparent", Trigger::WithElement, ParentState<&SkinElement::mouseDown>},
    {"active", Trigger::WithNode, GetActiveState},
    {"visited", Trigger::WithNode, GetVisitedState},
    {"ishotspotcenter", Trigger::Always, GetIsHotspotCenter},
    {"hotspotxpos", Trigger::Never, FixedNumber<0>},
    {"hotspotypos", Trigger::Never, FixedNumber<0>},
    {"clonercount", Trigger::Always, GetClonerCount},
    {"clonertag", Trigger::WithElement, [](Asker element) { return OfClone(element, "$(ctag)"); }},
    {"clonertitle", Trigger::WithElement, [](Asker element) { return OfClone(element, "$(ctitle)"); }},
    {"clonerdescription", Trigger::WithElement, [](Asker element) { return OfClone(element, "$(cdesc)"); }},
    {"clonerindex", Trigger::WithElement,
     [](Asker element) {
         // Outside a clone the index is 0 and not an empty value, so numeric conditions still get
         // a number.
         return Value(float(element && element->parentClone ? element->parentClone->cloneIndex : 0));
     }},
};

} // namespace

// The comparison is exact and heeds case: "pan" is found, "Pan" is not. The result points into a
// constant array that lives as long as the program, so callers may keep it and must not delete it.
const Trigger* TriggerDataAccessors::Find(std::string_view name) {
    auto found = std::ranges::find(allTriggers, name, &Trigger::name);
    return found == std::end(allTriggers) ? nullptr : found;
}

} // namespace lumora
