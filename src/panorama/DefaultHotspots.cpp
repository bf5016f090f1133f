#include "panorama/DefaultHotspots.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/scene/FrameShare.h"
#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/FileKinds.h"
#include "hotspots/HotspotSelector.h"
#include "hotspots/HotspotTools.h"
#include "hotspots/StereoTriangulator.h"
#include "hotspots/areas/PolygonHandler.h"
#include "scripts/ElementControl.h"
#include "skin/SkinGlobals.h"
#include "skin/reading/SkinHotspots.h"
#include "state/skin/SkinTriggers.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

using Place = StereoTriangulator::Place;

bool Holds(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

// Choosing hotspots.

bool IsLeftToSkin(const Record& record) {
    const std::string& skinId = record["skinid"];
    if (record["type"] == "Poly" || IsDrawnBySkin(record)) return true;
    bool unknown = !skinId.empty() && !EqualsIgnoringCase(skinId, "ht_classic") && !HotspotModes::question.IsOf(record);
    // A skin without any template says nothing about which hotspots it wants.
    if (!unknown || SkinGlobals::hotspotXmlNodes.empty() || !Customization::Get().appSkinSettings.ignoreUnknownSkinId)
        return false;
    Log::Info("[LoadTourData CreateDefaultHotspots] Ignoring hotspot {}: skinid '{}' is not in the loaded skin "
              "(ignoreUnknownSkinId). Set it false in AppSkinSettings to draw a classic hotspot instead.",
              record["id"], skinId);
    return true;
}

bool IsMarkedHidden(const Record& record) {
    return Holds(record["id"], "_hidden") || Holds(record["skinid"], "_hidden");
}

HotspotType TypeOf(const Record& record) {
    if (record["type"] == "Poly") return HotspotType::Poly;
    const std::string& id = record["id"];
    bool arrow = Holds(id, "_3darrow") || (!Holds(id, "_no3darrow") && preferences.hotspots3dArrows.Get());
    return arrow && HotspotModes::node.IsOf(record) && !IsMarkedHidden(record) ? HotspotType::Arrow
                                                                               : HotspotType::Normal;
}

std::string ObjectName(const Record& record, const std::string& nodeId, size_t index) {
    // A "/" would break the path by which other devices find the object.
    return Replace(fmt::format("hotspot_{}_{}_{}_{}", record["x_mode"], nodeId, record["id"], index), "/", "_");
}

// Placing hotspots.

void FindPlace(HotspotVR& hotspot) {
    Place place = StereoTriangulator::WrittenPlace(hotspot.hotspotDict, hotspot.nodeId);
    if (std::string otherEye = StereoTriangulator::OtherEyeNode(hotspot.nodeId, hotspot.nodeSetIndex);
        !otherEye.empty()) {
        auto index = StereoTriangulator::FindMatchingHotspot(hotspot.hotspotDict, otherEye);
        const Record* twin = index ? &TourState::open.hotspotsDict[otherEye][*index] : nullptr;
        bool leftEye = TourState::open.eyeNodePairs[size_t(hotspot.nodeSetIndex)].front() == hotspot.nodeId;
        if (leftEye && hotspot.hotspotType != HotspotType::Poly)
            place = StereoTriangulator::StereoPlace(
                place, twin ? std::optional(StereoTriangulator::WrittenPlace(*twin, otherEye)) : std::nullopt);
        else if (twin && hotspot.hotspotType != HotspotType::Arrow)
            hotspot.otherHotspot = ObjectName(*twin, otherEye, *index);
    }
    hotspot.pan = place.pan;
    hotspot.tilt = place.tilt;
    hotspot.distance = place.distance;
}

/// Places an arrow in a ring at the viewer's feet. When two arrows would cover each other, the one that leads higher is
/// placed farther out.
void PlaceArrow(const HotspotVR& arrow, Object& visual) {
    constexpr float below = 1.4f, ahead = 3.2f, size = 0.8f, steepestUp = 45, steepestDown = 10;
    bool level = preferences.hotspots3dArrowsHorizontal.Get();
    arrow.GetObject().SetLocalRotation(Euler(0, -arrow.pan, 0));
    visual.SetLocalPosition({0, -below, ahead});
    visual.SetLocalRotation(Euler(level ? 0 : -std::clamp(arrow.tilt, -steepestDown, steepestUp), 0, 0));

    for (HotspotVR* other : NodeObjects::All<HotspotVR>()) {
        Object* near = other->hotspotType == HotspotType::Arrow ? other->GetObject().Child("Visual") : nullptr;
        if (!near || glm::distance(near->Position(), visual.Position()) > size) continue;
        glm::vec3 step(0, 0, arrow.tilt >= other->tilt ? size / 2 : -size / 2);
        visual.SetLocalPosition(visual.LocalPosition() + step);
        near->SetLocalPosition(near->LocalPosition() - step);
    }
}

/// The hotspot's own object stays at the viewer's place, and only its visible part is moved. An area's corners are
/// already in their places.
void PlaceVisual(const HotspotVR& hotspot) {
    Object* visual = hotspot.GetObject().Child("Visual");
    if (!visual) return;
    if (auto* area = visual->Get<PolygonHandler>()) return area->CreatePoly(hotspot.hotspotDict, hotspot.nodeId);
    if (hotspot.hotspotType == HotspotType::Arrow) return PlaceArrow(hotspot, *visual);
    hotspot.GetObject().SetLocalRotation(Euler(-hotspot.tilt, -hotspot.pan, 0));
    visual->SetLocalPosition({0, 0, hotspot.distance});
}

} // namespace

HotspotVR& CreateHotspot(const Record& record, size_t index, const std::string& nodeId, int nodeSetIndex) {
    HotspotTemplate look = HotspotSelector::GetHotspotTemplate(record, TypeOf(record));
    HotspotVR& hotspot = look(ObjectName(record, nodeId, index), *NodeObjects::DummyLeft);
    Object& object = hotspot.GetObject();
    object.tag = "Hotspot";
    hotspot.hotspotDict = record;
    hotspot.nodeId = nodeId;
    hotspot.nodeSetIndex = nodeSetIndex;
    hotspot.targetNodeSetIndex = TourState::NodeSetIndex(record["x_targetnode"]);
    FindPlace(hotspot);
    PlaceVisual(hotspot);
    hotspot.Init();
    object.SetLayer(Layer::BothEyes, true);
    NodeObjects::Place(object);
    return hotspot;
}

/// Hides the hotspot where its node or its own names say so.
static void FollowHidingMarkers(HotspotVR& hotspot) {
    if (HotspotTools::AllWait(hotspot.nodeId) || IsMarkedHidden(hotspot.hotspotDict)) hotspot.elementControl->Hide();
}

Routine CreateDefaultHotspots(std::string nodeId, int nodeSetIndex, bool skipSkinHotspots) {
    if (Holds(nodeId, FileKinds::stereoSuffix)) co_return;
    const TourState::Records records = TourState::RecordsOf(TourState::open.hotspotsDict, nodeId);
    FrameShare share;
    for (size_t i = 0; i < records.size(); i++) {
        co_await share.Rest();
        if (auto* claim = NodeObjects::ClaimOn(records[i]))
            (*claim)(records[i]);
        else if (HotspotTools::IsWanted(records[i]) && !(skipSkinHotspots && IsLeftToSkin(records[i]))) {
            HotspotVR& hotspot = CreateHotspot(records[i], i, nodeId, nodeSetIndex);
            if (hotspot.hotspotType != HotspotType::Poly) SkinTriggers::data.numpoinths++;
            FollowHidingMarkers(hotspot);
        }
    }
}

} // namespace lumora
