#include "skin/reading/SkinHotspots.h"

#include "engine/base/Texts.h"
#include "engine/scene/FrameShare.h"
#include "hotspots/HotspotModes.h"
#include "hotspots/HotspotTools.h"
#include "hotspots/StereoTriangulator.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/logic/SkinActions.h"
#include "skin/pointers/SkinPolygonHandler.h"
#include "skin/reading/SkinCreator.h"
#include "skin/types/SkinElementHotspot.h"
#include "state/skin/SkinTriggers.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

namespace lumora {

namespace {

/// The list is copied: a hotspot that is being built may open another tour.
TourState::Records HotspotsOfNode(const std::string& nodeId) {
    return TourState::RecordsOf(TourState::open.hotspotsDict, nodeId);
}

/// The hotspot with its angles in the panorama, and at the distance that follows from its twin in the other eye's node.
Record PlacedHotspot(Record hotspot, const std::string& nodeId, int nodeSetIndex) {
    StereoTriangulator::Place place = StereoTriangulator::WrittenPlace(hotspot, nodeId);
    std::string otherEye = StereoTriangulator::OtherEyeNode(nodeId, nodeSetIndex);
    if (!otherEye.empty() && TourState::open.eyeNodePairs[size_t(nodeSetIndex)].front() == nodeId) {
        std::optional<StereoTriangulator::Place> twin;
        if (auto index = StereoTriangulator::FindMatchingHotspot(hotspot, otherEye))
            twin = StereoTriangulator::WrittenPlace(TourState::open.hotspotsDict[otherEye][*index], otherEye);
        place = StereoTriangulator::StereoPlace(place, twin);
        hotspot.Set("distance", fmt::to_string(place.distance));
    }
    hotspot.Set("pan", fmt::to_string(place.pan));
    hotspot.Set("tilt", fmt::to_string(place.tilt));
    return hotspot;
}

/// Most templates name no link of their own but the hotspot's.
void CheckOwnLink(SkinElement& hotspot, const pugi::xml_node& look) {
    const std::string& url = hotspot.hotspot->url;
    if (!url.empty() && !url.starts_with('{') && look.select_node(".//action[type='gotourl' and actionvalue='$(hu)']"))
        SkinActions::CheckLink(hotspot, {.type = "gotourl", .actionvalue = url});
}

/// A skin's marks open no other tours, and no author would look for the reason in the skin.
void TellOfOtherTour(const Record& data, const pugi::xml_node& look) {
    auto opensIt = [](std::string_view script) { return ContainsIgnoringCase(script, "starttour("); };
    if (!HotspotModes::tour.IsOf(data) || opensIt(data["lumo_h_onclick"]) ||
        look.find_node([&](const pugi::xml_node& node) { return opensIt(node.value()); }))
        return;
    std::string tour = data["url"].substr(0, data["url"].find('#'));
    SkinCreator::ReportMistake(
        fmt::format("The hotspot \"{}\" does nothing: it links to another tour, \"{}\", and a skin's marks open none. "
                    "Leave its link empty, and give it the property lumo_h_onclick with startTour({});",
                    data["id"], data["url"], tour));
}

void CreateSkinHotspot(const Record& data, const pugi::xml_node& look, const std::string& nodeId) {
    Ref<SkinCanvasHolder> holder = SkinCanvasHolder::CreateHotspot(look, data["id"]);
    Ref<SkinElement> element = SkinCreator::ProcessElement(look, holder->Content(), nullptr);
    if (element) {
        element->GetObject().SetName(SkinCreator::ObjectName(data["id"], holder->Content()));
        element->Get<SkinElementHotspot>()->SetHotspotValues(data, nodeId);
        TellOfOtherTour(data, look);
        if (!element->hotspot->lumo_question.empty()) HotspotVariables::InitHotspotQuizVariables(*element);
        SkinGlobals::PanoElementsDict[data["id"]] = element;
        SkinCreator::InitElementTree(*element);
        CheckOwnLink(*element, look);
    }
    if (holder) SkinCreator::FinishCanvas(*holder, element.Get());
    if (!element) return;
    holder->GetObject().SetLocalRotation(Euler(-element->hotspot->tilt, -element->hotspot->pan, 0));
    SkinCreator::onHotspotBuilt(*element, nodeId);
}

/// Whether a part of the template hands in an answer.
bool TakesAnswers(const pugi::xml_node& look) {
    return bool(
        look.find_node([](const pugi::xml_node& node) { return ContainsIgnoringCase(node.value(), "confirmAnswer"); }));
}

void TellOfHidingTag(const std::string& nodeId) {
    if (HotspotTools::AllWait(nodeId))
        SkinCreator::ReportMistake(
            fmt::format("Node \"{}\": its tag \"hidehotspots\" hides no marks that the skin draws", nodeId));
}

} // namespace

bool IsDrawnBySkin(const Record& hotspot) {
    auto look = SkinGlobals::hotspotXmlNodes.find(hotspot["skinid"]);
    if (hotspot["type"] != "Normal" || look == SkinGlobals::hotspotXmlNodes.end()) return false;
    bool isQuestion = hotspot["lumo_question"].find('{') != std::string::npos;
    return !isQuestion || TakesAnswers(look->second) || SkinCreator::IsOnlyForBrowsers(hotspot["id"]);
}

Routine CreateSkinHotspots(std::string nodeId, int nodeSetIndex) {
    struct Making {
        Making() { SkinCanvasHolder::makingHotspots = true; }
        ~Making() { SkinCanvasHolder::makingHotspots = false; }
    } making;
    FrameShare share;
    bool any = false;
    for (auto& hotspot : HotspotsOfNode(nodeId)) {
        co_await share.Rest();
        if (!IsDrawnBySkin(hotspot) || HotspotModes::model.IsOf(hotspot)) continue;
        SkinTriggers::data.numpoinths++;
        if (!SkinCreator::IsOnlyForBrowsers(hotspot["id"]))
            CreateSkinHotspot(PlacedHotspot(hotspot, nodeId, nodeSetIndex),
                              SkinGlobals::hotspotXmlNodes[hotspot["skinid"]], nodeId);
        if (!std::exchange(any, true)) TellOfHidingTag(nodeId);
    }
}

Routine CreatePolyHotspots(std::string nodeId) {
    FrameShare share;
    for (auto& hotspot : HotspotsOfNode(nodeId)) {
        co_await share.Rest();
        if (hotspot["type"] != "Poly" || SkinCreator::IsOnlyForBrowsers(hotspot["id"]) || NodeObjects::ClaimOn(hotspot))
            continue;
        if (auto* area = SkinPolygonHandler::Create(hotspot, nodeId, *SkinGlobals::HotspotHolder))
            SkinGlobals::PanoElementsDict[hotspot["id"]] = area->Element();
    }
}

} // namespace lumora
