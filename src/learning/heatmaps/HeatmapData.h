#pragma once

#include "engine/base/Json.h"

#include <cstdint>
#include <map>
#include <string>

namespace lumora {

/// Where visitors looked at one place: how often the middle of the view rested in each cell of half a degree.
struct HeatmapData {
    static constexpr int width = 720, height = 360;
    /// The seconds between two samples.
    static constexpr double interval = 0.1;

    /// The cells are numbered row by row from the top, with the left edge behind the viewer.
    static int CellAt(float pan, float tilt);
    /// A key for file names, made from a tour's address or a node's id.
    static std::string KeyOf(std::string_view name);

    std::string session, tourKey;
    /// The tour's address without its secrets.
    std::string tour;
    std::string tourTitle, node, nodeTitle;
    std::map<int, int64_t> cells;

    int64_t Samples() const;
    /// A key that a node has in every session, and that no other node has.
    std::string PlaceKey() const { return tourKey + "_" + KeyOf(node); }
    void Add(const HeatmapData& more);

    Json ToJson() const;
    /// Throws when the JSON is no heatmap.
    static HeatmapData FromJson(const Json& json, std::string tourKey);
};

} // namespace lumora
