#include "hotspots/StereoTriangulator.h"

#include "engine/base/Maths.h"
#include "engine/xr/Headset.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/RecordValues.h"
#include "foundation/values/ViewAngles.h"
#include "hotspots/HotspotModes.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

bool ValidateAngleDifference(const Record& one, const Record& other) {
    auto apart = [&](const char* key) {
        return std::abs(WrapSigned(GetDictFloat(other, key) - GetDictFloat(one, key)));
    };
    return apart("pan") < 5 && apart("tilt") < 1;
}

/// Whether two hotspots lead to the same place: in a set of nodes for both eyes, the left eye's hotspot leads to the
/// left eye's node, the right eye's to the right eye's.
bool LeadsToSamePlace(const Record& one, const Record& other) {
    if (!HotspotModes::node.IsOf(one)) return !one["x_url"].empty() && one["x_url"] == other["x_url"];
    const std::string &target = one["x_targetnode"], &otherTarget = other["x_targetnode"];
    int set = TourState::NodeSetIndex(target);
    return set >= 0 && target != otherTarget && set == TourState::NodeSetIndex(otherTarget);
}

} // namespace

float StereoTriangulator::GetIPD() {
    static const float ipd = [] {
        constexpr float usual = 0.063f, least = 0.03f, most = 0.1f;
        float measured =
            glm::distance(Headset::Get().Eye(Side::Left).position, Headset::Get().Eye(Side::Right).position);
        return measured > least && measured < most ? measured : usual;
    }();
    return ipd;
}

std::optional<size_t> StereoTriangulator::FindMatchingHotspot(const Record& hotspot, const std::string& otherNodeId) {
    const TourState::Records& others = TourState::RecordsOf(TourState::open.hotspotsDict, otherNodeId);
    for (size_t i = 0; i < others.size(); i++)
        if (LeadsToSamePlace(hotspot, others[i]) && ValidateAngleDifference(hotspot, others[i])) return i;
    return {};
}

StereoTriangulator::Place StereoTriangulator::WrittenPlace(const Record& hotspot, const std::string& nodeId) {
    constexpr float nearest = 1.5f, farthest = 100;
    Place place{GetDictFloat(hotspot, "pan"), GetDictFloat(hotspot, "tilt"), GetDictFloat(hotspot, "distance")};
    if (place.distance == 0) place.distance = preferences.hotspotDistance.Get();
    place.distance = std::clamp(place.distance, nearest, farthest);
    std::tie(place.pan, place.tilt) = AnglesInNode(TourState::NodeValues(nodeId), place.pan, place.tilt);
    return place;
}

StereoTriangulator::Place StereoTriangulator::Triangulate(float panL, float tiltL, float panR, float tiltR, float ipd) {
    constexpr float parallel = 0.01f;
    float apart = WrapSigned(panR - panL);
    float distance = std::abs(apart) < parallel ? 0 : ipd / (2 * std::tan(glm::radians(std::abs(apart) / 2)));
    return {panL + apart / 2, (tiltL + tiltR) / 2, distance};
}

std::string StereoTriangulator::OtherEyeNode(const std::string& nodeId, int nodeSetIndex) {
    auto& sets = TourState::open.eyeNodePairs;
    if (TourState::tourXmlType != "pano2vr" || size_t(nodeSetIndex) >= sets.size()) return {};
    auto& set = sets[size_t(nodeSetIndex)];
    return set.size() < 2 ? std::string() : set[set[0] == nodeId ? 1 : 0];
}

StereoTriangulator::Place StereoTriangulator::StereoPlace(Place left, std::optional<Place> right) {
    constexpr float nearest = 2, partOfPanorama = 0.75f;
    Place place =
        right ? Triangulate(left.pan, left.tilt, right->pan, right->tilt, GetIPD()) : Place{left.pan, left.tilt, 0};
    float farthest = std::max(nearest, partOfPanorama * ViewDistances::panoImageDistance);
    place.distance =
        place.distance > 0 ? std::clamp(place.distance, nearest, farthest) : ViewDistances::hotspotTargetDistance;
    return place;
}

} // namespace lumora
