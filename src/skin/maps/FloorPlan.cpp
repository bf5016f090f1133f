#include "skin/maps/FloorPlan.h"

#include "foundation/values/RecordValues.h"
#include "skin/SkinGlobals.h"

#include <fmt/format.h>

namespace lumora {

namespace {

// A plan in one picture is exported in several sizes, whose files are numbered in two ways.

int LevelBySizeClass(double longerSide) {
    int level = 1;
    for (double bound = 1000; bound < longerSide; bound *= 2) level++;
    return level;
}

int OptimalLevel(int width) {
    int level = 1;
    while (width >= 1024) {
        width /= 2;
        level = width > 1024 && width <= 2048 ? 1 : level + 1;
    }
    return level;
}

std::vector<std::string> FloorPlanAddresses(const std::string& file) {
    return {SkinGlobals::ResolveSkinUrl("maptiles/" + file).Text(),
            SkinGlobals::ResolveTourUrl("images/maptiles/" + file).Text()};
}

} // namespace

std::optional<FloorPlan> FloorPlan::Read(const Record& map, bool simple) {
    glm::dvec2 size(GetDictFloat(map, "width"), GetDictFloat(map, "height"));
    double side = std::max(size.x, size.y);
    if (!(size.x >= 1 && size.y >= 1 && side <= 1e7)) return {};
    std::string id = map["id"], ending = map["tileformat"];
    int levels = std::min(GetDictInt(map, "zoomlevels"), 16);

    if (simple || levels < 1) {
        std::string file =
            fmt::format("{}_{}.{}", id, simple ? LevelBySizeClass(side) : OptimalLevel(int(size.x)), ending);
        return FloorPlan{
            {MapTileSource::Kind::Picture, 0, size / side, [file](MapTile) { return FloorPlanAddresses(file); }},
            float(std::log2(side / MapView::tileSize))};
    }

    // The tiles are numbered as if the plan were a part of the earth, south-east of the middle: the coarsest is one of
    // level 7. The finest have the plan's own pixels, and are filled up at the right and below.
    auto addresses = [id, ending](MapTile tile) {
        int first = 64 << tile.level;
        return FloorPlanAddresses(
            fmt::format("{}/{}/{}_{}.{}", id, tile.level + 7, first + tile.x, first + tile.y, ending));
    };
    side = std::max(side, MapView::tileSize * std::exp2(levels - 1));
    return FloorPlan{{MapTileSource::Kind::Plan, levels - 1, size / side, addresses}, float(levels - 1)};
}

} // namespace lumora
