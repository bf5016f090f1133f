/*
 * Turns view directions into counts per grid cell and carries these through JSON. A look goes
 * through CellAt to a cell number, callers count it in `cells`, and Add merges two recordings.
 * StoredHeatmap adds the version and grid size, by which FromJson refuses data laid out
 * differently.
 */
#include "learning/heatmaps/HeatmapData.h"

#include "engine/base/Digests.h"
#include "foundation/values/StoredRecord.h"

#include <cmath>

namespace lumora {

/// A heatmap as it lies on the disk, with what one must know to read it.
struct StoredHeatmap {
    int version = 1, width = HeatmapData::width, height = HeatmapData::height;
    double interval = HeatmapData::interval;
    HeatmapData data;
    int64_t samples = 0;
};

static void VisitMembers(StoredHeatmap& stored, auto visit) {
    visit("version", stored.version);
    visit("session", stored.data.session);
    visit("tour", stored.data.tour);
    visit("tourTitle", stored.data.tourTitle);
    visit("node", stored.data.node);
    visit("nodeTitle", stored.data.nodeTitle);
    visit("width", stored.width);
    visit("height", stored.height);
    visit("interval", stored.interval);
    visit("samples", stored.samples);
    visit("cells", stored.data.cells);
}

// Pan 0 and tilt 0 give column 360 and row 180, thus cell 180 * 720 + 360 = 129960. Pan wraps: 190
// gives column -20, which becomes 700. Tilt is clamped, as -90 would give row 360, one below the
// grid.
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

Json HeatmapData::ToJson() const { return StoredRecord::Write(StoredHeatmap{.data = *this, .samples = Samples()}); }

HeatmapData HeatmapData::FromJson(const Json& json, std::string tourKey) {
    const StoredHeatmap usual;
    auto stored = StoredRecord::Read<StoredHeatmap>(json);
    if (std::tie(stored.version, stored.width, stored.height) != std::tie(usual.version, usual.width, usual.height))
        throw std::runtime_error("it is of another version");
    for (auto [cell, count] : stored.data.cells)
        if (cell < 0 || cell >= width * height || count < 0) throw std::runtime_error("a cell lies outside the grid");
    // The JSON doesn't hold the tour's key; Load takes it from the file's name.
    stored.data.tourKey = std::move(tourKey);
    return std::move(stored.data);
}

} // namespace lumora
