#include "tour/readers/KrpanoImages.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "tour/readers/Pano2VrImages.h"

#include <algorithm>

namespace lumora {

namespace {

/// Some tours have separate pictures for headsets, and these are for all other devices.
bool IsForFlatScreens(const pugi::xml_node& image) {
    std::string_view condition = Trim(image.attribute("if").value());
    return condition.starts_with('!') && ContainsIgnoringCase(condition, "webvr");
}

/// The address of a cube below the tour's folder. krpano has several names for that folder.
std::string CubeAddress(const pugi::xml_node& parent) {
    static const Pattern folder("^%(?:FIRSTXML|CURRENTXML|SWFPATH|VIEWER|HTMLPATH|BASEDIR)%/?");
    std::string url = parent.child("cube").attribute("url").value();
    auto match = folder.Find(url);
    return match ? url.substr(match->end) : url;
}

/// Translates krpano's tokens for rows and columns into those of `TileLevels`. The other tokens are the same.
std::string TilePattern(std::string url) {
    static constexpr std::pair<std::string_view, std::string_view> tokens[] = {
        {"%v", "%Y"}, {"%0v", "%0Y"}, {"%00v", "%00Y"}, {"%h", "%X"}, {"%0h", "%0X"}, {"%00h", "%00X"}, {" ", "%20"}};
    for (auto [theirs, ours] : tokens) url = Replace(std::move(url), theirs, ours);
    return url;
}

void StoreFaces(Record& values, const std::string& url) {
    // Without tiles, a picture is a whole face, whatever its size, and does not overlap its neighbours.
    values.Set("input_tilesize", "1536");
    values.Set("input_overlap", "0");
    for (int face = 0; face < 6; face++)
        values.Set(fmt::format("input_tile{}url", face),
                   Replace(Replace(url, "%s", std::string(1, "frblud"[face])), " ", "%20"));
}

struct Level {
    int width = 0;
    std::string pattern;
};

bool TakeLevels(const NodeReading& node, std::string_view tileSize, std::vector<Level> found) {
    std::erase_if(found, [](auto& level) { return level.width <= 0 || level.pattern.empty(); });
    if (found.empty() || ReadInteger(tileSize).value_or(0) <= 0) return false;
    std::ranges::sort(found, {}, &Level::width);

    TileLevels levels;
    levels.first = 1;
    for (auto& level : found) {
        levels.widths.push_back(level.width);
        levels.patterns.push_back(level.pattern);
    }
    levels.heights = levels.widths;
    levels.Choose();

    node.values.Set("input_leveltilesize", std::string(Trim(tileSize)));
    node.values.Set("input_overlap", "0");
    node.values.Set("input_leveltileurl", levels.patterns[levels.chosen]);
    StoreLevels(node.values, levels);
    node.reading.tour.tileLevels[node.id] = std::move(levels);
    node.reading.tour.multiRes = true;
    return true;
}

bool ReadImage(const NodeReading& node, const pugi::xml_node& image) {
    if (std::string_view(image.attribute("stereo").value()) == "true") {
        node.values.Set("input_stereo", "true");
        StoreAttribute(node.values, "input_stereolabels", image, "stereolabels");
    }
    if (auto prealign = image.attribute("prealign")) {
        node.values.Set("input_prealign", prealign.value());
        auto angles = Split(prealign.value(), "|");
        angles.resize(3);
        // krpano's value turns the picture, while our levelling describes how the camera leant: so the sign changes.
        auto reversed = [](const std::string& angle) { return WriteNumber(0 - ReadNumber(angle).value_or(0)); };
        node.values.Set("input_levelingpitch", reversed(angles[0]));
        node.values.Set("input_levelingpan", angles[1]);
        node.values.Set("input_levelingroll", reversed(angles[2]));
    }

    auto cube = image.child("cube");
    std::string url = CubeAddress(image);
    std::vector<Level> levels;
    // Newer files list the tile size and then the widths of all levels; older ones have an element for each level.
    if (auto sizes = Split(cube.attribute("multires").value(), ","); sizes.size() > 1) {
        for (size_t i = 1; i < sizes.size(); i++)
            levels.push_back({ReadInteger(sizes[i]).value_or(0), TilePattern(url)});
        return TakeLevels(node, sizes[0], std::move(levels));
    }
    for (auto level : image.children("level")) {
        auto width =
            level.attribute("tiledimagewidth") ? level.attribute("tiledimagewidth") : level.attribute("tileimagewidth");
        levels.push_back({ReadInteger(width.value()).value_or(1536), TilePattern(CubeAddress(level))});
    }
    if (TakeLevels(node, image.attribute("tilesize").value(), std::move(levels))) return true;
    if (!url.empty()) StoreFaces(node.values, url);
    return !url.empty();
}

} // namespace

std::string_view KrpanoKindNotShown(const pugi::xml_node& scene) {
    for (auto image : scene.children("image")) {
        auto has = [&](const char* kind) {
            return EqualsIgnoringCase(image.attribute("type").value(), kind) || image.child(kind) ||
                   image.child("level").child(kind);
        };
        if (std::string_view(image.child("sphere").attribute("url").value()).starts_with("plugin:"))
            return "video spheres";
        // Older files write a flat picture as a cylinder one degree wide.
        if (has("flat") || (has("cylinder") && image.attribute("hfov").as_float(360) <= 1)) return "flat scenes";
        if (has("cylinder")) return "cylinders";
        if (has("sphere")) return "spheres of one picture";
    }
    return {};
}

bool ReadKrpanoImages(const NodeReading& node, const pugi::xml_node& scene) {
    for (bool flatScreens : {false, true})
        for (auto image : scene.children("image"))
            if (IsForFlatScreens(image) == flatScreens && ReadImage(node, image)) return true;
    std::string_view kind = KrpanoKindNotShown(scene);
    node.Mistake(kind.empty() ? "no picture that can be shown" : fmt::format("krpano's {} are not shown", kind));
    return false;
}

void ChooseKrpanoEye(TourData& tour, const std::string& nodeId, size_t eye) {
    Record& values = tour.panoDict[nodeId];
    if (values["input_stereo"] != "true") return;
    auto labels = Split(values["input_stereolabels"], "|");
    std::string label = labels.size() > 1 ? labels[eye] : std::to_string(eye + 1);
    auto choose = [&](const std::string& url) { return Replace(url, "%t", label); };
    for (int face = 0; face < 6; face++)
        if (std::string key = fmt::format("input_tile{}url", face); values.Has(key))
            values.Set(key, choose(values[key]));
    if (values.Has("input_leveltileurl")) values.Set("input_leveltileurl", choose(values["input_leveltileurl"]));
    if (auto levels = tour.tileLevels.find(nodeId); levels != tour.tileLevels.end())
        for (auto& pattern : levels->second.patterns) pattern = choose(pattern);
}

} // namespace lumora
