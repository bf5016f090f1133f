#include "learning/heatmaps/HeatmapData.h"

#include "engine/base/Digests.h"

#include <nlohmann/json.hpp>

#include <cmath>

namespace lumora {

int HeatmapData::CellAt(float pan, float tilt) {
    int column = int(std::floor((180 - pan) * 2)) % width;
    int row = std::clamp(int(std::floor((90 - tilt) * 2)), 0, height - 1);
    return row * width + (column + width) % width;
}

std::string HeatmapData::KeyOf(std::string_view name) { return Sha256(name).substr(0, 16); }

int64_t HeatmapData::Samples() const {
    int64_t sum = 0;
    for (auto [cell, count] : cells) sum += count;
    return sum;
}

void HeatmapData::Add(const HeatmapData& more) {
    for (auto [cell, count] : more.cells) cells[cell] += count;
}

Json HeatmapData::ToJson() const {
    return {{"version", 1},         {"session", session},     {"tour", tour},   {"tourTitle", tourTitle},
            {"node", node},         {"nodeTitle", nodeTitle}, {"width", width}, {"height", height},
            {"interval", interval}, {"samples", Samples()},   {"cells", cells}};
}

HeatmapData HeatmapData::FromJson(const Json& json, std::string tourKey) {
    if (json.at("version") != 1 || json.at("width") != width || json.at("height") != height)
        throw std::runtime_error("it is of another version");
    HeatmapData data{json.at("session"),   std::move(tourKey), json.at("tour"),
                     json.at("tourTitle"), json.at("node"),    json.at("nodeTitle")};
    for (const Json& pair : json.at("cells")) {
        int cell = pair.at(0), count = pair.at(1);
        if (cell < 0 || cell >= width * height || count < 0) throw std::runtime_error("a cell lies outside the grid");
        data.cells[cell] += count;
    }
    return data;
}

} // namespace lumora
