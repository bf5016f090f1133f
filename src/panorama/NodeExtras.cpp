#include "panorama/NodeExtras.h"

#include "engine/base/Texts.h"
#include "engine/xr/Headset.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/RecordValues.h"
#include "state/tour/NodeMedia.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

namespace lumora {

namespace {

using Nodes = std::vector<std::string>;
using Records = TourState::Records;

/// How far the copy for the other eye lies to the left of this medium; none when `other` is a different medium.
std::optional<float> PanToPartner(const Record& record, const Record& other) {
    float pan = WrapSigned(GetDictFloat(other, "pan") - GetDictFloat(record, "pan"));
    float tilt = WrapSigned(GetDictFloat(other, "tilt") - GetDictFloat(record, "tilt"));
    return std::abs(tilt) < 1 && std::abs(pan) < 5 ? std::optional(pan) : std::nullopt;
}

/// An author may set the distance in the id: "map_distance3.5_left".
float ImageDistance(const Record& record) {
    constexpr std::string_view mark = "_distance";
    std::string id = LowerAscii(record["id"]);
    if (size_t place = id.find(mark); place != std::string::npos) {
        auto named = ReadNumber(Split(id.substr(place + mark.size()), "_").front());
        if (named && *named > 0) return static_cast<float>(*named);
    }
    return ViewDistances::mediaOverlayDistance;
}

/// The distance of an object that the two eyes see in different directions.
float DepthOf(float panBetweenEyes, float farthest) {
    auto& headset = Headset::Get();
    float half = glm::distance(headset.Eye(Side::Left).position, headset.Eye(Side::Right).position) / 2;
    float aside = std::abs(std::tan(glm::radians(panBetweenEyes) / 2)) * farthest;
    return std::min(farthest * half / (aside + half), 25.0f);
}

struct FilmDepth {
    float distance = ViewDistances::mediaOverlayDistance, panToPartner = 0;
};

/// Both eyes see the left eye's films; the right eye's only serve to find out how far away they are.
FilmDepth DepthOfFilm(const Record& film, const Nodes& nodes) {
    FilmDepth depth;
    if (nodes.size() > 1)
        for (auto& other : TourState::RecordsOf(TourState::open.videoDict, nodes[1]))
            if (auto pan = other["url"] == film["url"] ? PanToPartner(film, other) : std::nullopt)
                depth = {DepthOf(*pan, ViewDistances::mediaOverlayDistance), *pan};
    return depth;
}

/// How many pictures and films lie below each one that this eye sees. Farther ones lie below nearer ones, and at the
/// same distance the tour's order decides. With the preference `useZFightFix`, it decides alone.
std::map<const Record*, int> StackingOrder(const Nodes& nodes, size_t eye) {
    std::vector<std::tuple<int, int, const Record*>> lowestFirst;
    auto add = [&](const Record& medium, float metres) {
        int nearness = preferences.useZFightFix.Get() ? 0 : -int(std::lround(metres * 100));
        lowestFirst.emplace_back(nearness, GetDictInt(medium, "x_order"), &medium);
    };
    for (auto& picture : TourState::RecordsOf(TourState::open.imageDict, nodes[eye]))
        add(picture, ImageDistance(picture));
    for (auto& film : TourState::RecordsOf(TourState::open.videoDict, nodes.front()))
        add(film, DepthOfFilm(film, nodes).distance);
    std::ranges::stable_sort(lowestFirst, {},
                             [](auto& medium) { return std::pair(std::get<0>(medium), std::get<1>(medium)); });
    std::map<const Record*, int> order;
    for (auto& medium : lowestFirst) order.emplace(std::get<2>(medium), int(order.size()));
    return order;
}

/// Turns a medium that was made straight ahead to its place in the node.
void PlaceMedium(Object* object, const MediaPlace& place, Object& holder, int layer, const char* tag) {
    if (!object) return;
    NodeObjects::Place(*object);
    object->SetName(place.name);
    object->tag = tag;
    object->SetParent(&holder, false);
    object->SetLocalRotation(Euler(-GetDictFloat(place.record, "tilt"), -GetDictFloat(place.record, "pan"), 0));
    object->SetLayer(layer, true);
}

void PlaceImage(const MediaPlace& place, int layer) {
    Object& holder = layer == Layer::RightEye ? *NodeObjects::DummyRight : *NodeObjects::DummyLeft;
    PlaceMedium(NodeMedia::showImage(place), place, holder, layer, "Image");
}

} // namespace

void NodeExtras::CreateImages(const std::vector<std::string>& nodes) {
    if (!NodeMedia::showImage) return;
    for (size_t eye = 0; eye < nodes.size(); eye++) {
        const std::string& node = nodes[eye];
        const Records& pictures = TourState::RecordsOf(TourState::open.imageDict, node);
        const auto order = StackingOrder(nodes, eye);
        for (size_t index = 0; index < pictures.size(); index++) {
            const Record& record = pictures[index];
            MediaPlace place{.name = fmt::format("mediaImage_{}_{}", node, index),
                             .record = record,
                             .distance = ImageDistance(record),
                             .order = order.at(&record)};
            std::string id = LowerAscii(record["id"]);
            if (nodes.size() > 1) {
                const std::string& otherNode = nodes[1 - eye];
                auto& others = TourState::RecordsOf(TourState::open.imageDict, otherNode);
                for (size_t i = 0; i < others.size(); i++)
                    if (others[i]["x_url"] == record["x_url"] && PanToPartner(record, others[i]))
                        place.linkedName = fmt::format("mediaImage_{}_{}", otherNode, i);
                PlaceImage(place, eye == 0 ? Layer::LeftEye : Layer::RightEye);
            } else if (id.find("_stereo") != std::string::npos) {
                bool reversed = id.find("_stereo_rl") != std::string::npos;
                std::string name = place.name;
                place.name = name + "L";
                place.linkedName = name + "R";
                place.half = reversed ? MediaPlace::Right : MediaPlace::Left;
                PlaceImage(place, Layer::LeftEye);
                std::swap(place.name, place.linkedName);
                place.half = reversed ? MediaPlace::Left : MediaPlace::Right;
                PlaceImage(place, Layer::RightEye);
            } else
                PlaceImage(place, Layer::BothEyes);
        }
    }
}

void NodeExtras::CreateVideos(const std::vector<std::string>& nodes) {
    if (!NodeMedia::showVideo) return;
    const std::string& node = nodes.front();
    const auto order = StackingOrder(nodes, 0);
    int index = 0;
    for (auto& film : TourState::RecordsOf(TourState::open.videoDict, node)) {
        FilmDepth depth = DepthOfFilm(film, nodes);
        Record record = film;
        record.Set("pan", WriteNumber(GetDictFloat(record, "pan") + depth.panToPartner / 2));
        record.Set("resetafterplay", "0");
        record.Set("fadeblack", "0");
        MediaPlace place{.name = fmt::format("mediaVideo_{}_{}", node, index++),
                         .record = std::move(record),
                         .distance = depth.distance,
                         .order = order.at(&film)};
        PlaceMedium(NodeMedia::showVideo(place), place, *NodeObjects::DummyBoth, Layer::BothEyes, "Video");
    }
}

void NodeExtras::CreatePanoVideos(const std::vector<std::string>& nodes) {
    if (!NodeMedia::showPanoramaVideo) return;
    for (auto& node : nodes) {
        const Record& values = TourState::NodeValues(node);
        if (values["input_video_url"].empty()) continue;
        NodeState::ExpectFilm();
        NodeMedia::showPanoramaVideo(values["input_video_url"], values);
    }
}

} // namespace lumora
