#include "state/tour/TourState.h"

#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/values/RecordValues.h"

#include <algorithm>
#include <array>
#include <utility>

namespace lumora {

void TourState::SetTour(Address newTour) {
    tour = std::move(newTour);
    currentTourXml = tour.Text();
    loadingXmlPath = tour.Folder().Text();
    loadingXmlFile = currentTourXml.substr(loadingXmlPath.size());
}

void TourState::AddVisited(const std::string& tour, int nodeSet) {
    if (!tour.empty()) visitedDict[tour].insert(nodeSet);
}

bool TourState::IsVisited(const std::string& tour, int nodeSet) {
    auto found = visitedDict.find(tour);
    return found != visitedDict.end() && found->second.contains(nodeSet);
}

void TourState::ResetVisited() { visitedDict.clear(); }

bool TourState::MenuAllowed() {
    auto& edition = Customization::Get().appSettings;
    return edition.menuEnabled &&
           !(edition.menuDisabledOnAutostart && ContainsIgnoringCase(currentTourXml, "autostart"));
}

const Record& TourState::NodeValues(const std::string& nodeId) {
    static const Record none;
    auto node = open.panoDict.find(nodeId);
    return node == open.panoDict.end() ? none : node->second;
}

const TourState::Records& TourState::RecordsOf(const NodeRecords& all, const std::string& nodeId) {
    static const Records none;
    auto found = all.find(nodeId);
    return found == all.end() ? none : found->second;
}

bool TourState::HasMedia(const std::string& nodeId) {
    auto stands = [&](const NodeRecords* media) {
        return std::ranges::any_of(RecordsOf(*media, nodeId), [](auto& record) { return !record.Empty(); });
    };
    return !NodeValues(nodeId)["input_video_url"].empty() ||
           std::ranges::any_of(std::array{&open.imageDict, &open.videoDict, &open.webelementsDict, &open.modelDict},
                               stands);
}

int TourState::NodeSetIndex(const std::string& nodeId) {
    for (size_t set = 0; set < open.eyeNodePairs.size(); set++)
        if (std::ranges::find(open.eyeNodePairs[set], nodeId) != open.eyeNodePairs[set].end())
            return static_cast<int>(set);
    return -1;
}

void TourState::UpdateHotspotDistances(const std::string& nodeId) {
    auto hotspots = open.hotspotsDict.find(nodeId);
    if (hotspots == open.hotspotsDict.end()) return;
    for (auto& hotspot : hotspots->second) {
        hotspot.Set("distance", hotspot["x_distance_org"]);
        hotspot.Set("distance", WriteFixed(GetHotspotDistance(hotspot), 3));
    }
}

OrderedMap<std::string> TourState::UserData(const std::string& nodeId) {
    using Token = std::pair<std::string_view, const char*>;
    static constexpr Token texts[] = {{"t", "title"},     {"d", "description"}, {"a", "author"}, {"e", "datetime"},
                                      {"c", "copyright"}, {"s", "source"},      {"i", "info"},   {"o", "comment"}};
    static constexpr Token places[] = {{"$(lat)", "latitude"}, {"$(lng)", "longitude"}};
    static constexpr Token ofNodes[] = {
        {"$(alt)", "altitude"}, {"$(hdg)", "heading"}, {"$(tags)", "tags"}, {"$(ucnode)", "customnodeid"}};

    bool master = nodeId == "masternode";
    auto node = open.panoDict.find(nodeId);
    const Record* values = master ? &open.tourDict : node == open.panoDict.end() ? nullptr : &node->second;
    std::string prefix = master ? "masternode_" : "userdata_";
    OrderedMap<std::string> data;
    if (!values || !values->Has(prefix + "title")) return data;

    for (auto [token, name] : texts) {
        const std::string& value = (*values)[prefix + name];
        data[fmt::format("$(u{})", token)] = value;
        // Texts of the whole tour have names of their own, too, so that a node's texts can stand beside them.
        if (master) data[fmt::format("$(up{})", token)] = value;
    }
    for (auto [token, name] : places) data[token] = (*values)[prefix + name];
    if (master) return data;
    for (auto [token, name] : ofNodes) data[token] = (*values)[prefix + name];
    data["$(unode)"] = nodeId;
    data["$(t)"] = "";
    return data;
}

std::string VedezInfoData::GetGoogleMapsApiKey() const {
    for (std::string_view script : externalJs) {
        size_t key = script.find("key=");
        if (key == script.npos || script.find("maps.googleapis.com") == script.npos) continue;
        script.remove_prefix(key + 4);
        return std::string(script.substr(0, script.find('&')));
    }
    return {};
}

void TourState::ResetTour() {
    open = {};
    currentVedezInfo = {};
    hasVedezInfo = ggInfoReady = false;
}

void TourState::Reset() {
    ResetTour();
    ResetVisited();
    menuAudioDict.clear();
    menuFlaresDict.clear();
    currentTourType = TourType::Online;
    SetTour({});
    currentTourXmlOrig.clear();
    tourXmlType.clear();
    currentTourStart = {};
}

} // namespace lumora
