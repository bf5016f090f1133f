#pragma once

#include "engine/base/Json.h"

#include <cstdint>
#include <map>
#include <string>

namespace lumora {

/// Where visitors looked at one place: how often the middle of the view rested in each cell of half a degree.
struct HeatmapData {
    static constexpr int width = 720, height = 360;
    /// Seconds between samples.
    static constexpr double interval = 0.1;

    /// Counted as one sees the picture: row by row from the top, its left edge behind the viewer.
    static int CellAt(float pan, float tilt);
    /// What stands for a tour's address or a node's id in a file's name.
    static std::string KeyOf(std::string_view name);

    std::string session, tourKey;
    /// Its address, without anything secret.
    std::string tour;
    std::string tourTitle, node, nodeTitle;
    std::map<int, int64_t> cells;

    int64_t Samples() const;
    /// The same for a node in every session, and for no other.
    std::string PlaceKey() const { return tourKey + "_" + KeyOf(node); }
    void Add(const HeatmapData& more);

    Json ToJson() const;
    /// Throws at what is none.
    static HeatmapData FromJson(const Json& json, std::string tourKey);
};

} // namespace lumora
