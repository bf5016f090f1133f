#include "tour/readers/Pano2VrImages.h"

#include "engine/base/Json.h"
#include "engine/base/Texts.h"
#include "foundation/values/RecordValues.h"
#include "foundation/values/TextValues.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace lumora {

namespace {

/// Stores a tile's address unchanged.
void StoreTileAddress(Record& record, std::string_view key, const pugi::xml_node& input, const char* name) {
    if (auto address = input.attribute(name)) record.Set(key, Replace(address.value(), " ", "%20"));
}

void StoreTiles(Record& values, const pugi::xml_node& input) {
    StoreAttribute(values, "input_tilesize", input, "tilesize");
    int faces = values["stereo"] == "1" ? 12 : 6;
    for (int face = 0; face < faces; face++) {
        std::string name = fmt::format("tile{}url", face);
        StoreTileAddress(values, "input_" + name, input, name.c_str());
    }
}

TileLevels ReadLevels(const NodeReading& node, const pugi::xml_node& input) {
    std::vector<std::pair<int, int>> sizes;
    for (auto level : input.children("level")) {
        auto width = ReadInteger(level.attribute("width").value()),
             height = ReadInteger(level.attribute("height").value());
        if (width && height && *width > 0 && *height > 0)
            sizes.emplace_back(*width, *height);
        else
            node.Mistake("a resolution has no width or height in pixels");
    }
    std::ranges::sort(sizes);

    TileLevels levels;
    const std::string& pattern = node.values["input_leveltileurl"];
    levels.patterns = {pattern};
    levels.ascending = pattern.find("%r") == std::string::npos;
    if (!levels.ascending) std::ranges::reverse(sizes);
    levels.first =
        levels.ascending && pattern.find("%l") == std::string::npos && pattern.find("%L") != std::string::npos;
    for (auto [width, height] : sizes) {
        levels.widths.push_back(width);
        levels.heights.push_back(height);
    }
    levels.Choose();
    return levels;
}

void StoreVideo(Record& values, const pugi::xml_node& video) {
    values.Set("input_video_bleed", "4");
    StoreAttributes(values, video, {"format", "endaction", "startmutedmobile", "startonload", "targetview"},
                    "input_video_");
    int count = 0;
    auto add = [&](const pugi::xml_node& element) {
        auto key = count == 0 ? "input_video_url" : fmt::format("input_video_url_{}", count);
        StoreAttribute(values, key, element, "url");
        count++;
    };
    if (video.attribute("url"))
        add(video);
    else
        for (auto source : video.children("source")) add(source);
    values.Set("input_video_url_count", std::to_string(count));
}

/// The three numbers of "(1.5,2,-3)"; zeros when there are fewer.
std::array<double, 3> ReadTriple(std::string_view text) {
    std::array<double, 3> numbers{};
    auto parts = Split(Replace(Replace(std::string(text), "(", ""), ")", ""), ",");
    if (parts.size() >= numbers.size())
        for (size_t i = 0; i < numbers.size(); i++) numbers[i] = ReadNumber(parts[i]).value_or(0);
    return numbers;
}

} // namespace

void StoreLevels(Record& node, const TileLevels& levels) {
    node.Set("input_levelchosen", std::to_string(levels.first + levels.chosen));
    for (size_t place = 0; place < levels.widths.size(); place++) {
        size_t number = levels.first + place;
        node.Set(fmt::format("input_level{}width", number), std::to_string(levels.widths[place]));
        node.Set(fmt::format("input_level{}height", number), std::to_string(levels.heights[place]));
    }
}

void ReadPano2VrInput(const NodeReading& node, const pugi::xml_node& input) {
    Record& values = node.values;
    TourData& tour = node.reading.tour;
    StoreAttributes(values, input, {"stereo", "prev0url", "flat", "cylinder", "width", "height", "tilescale"});
    StoreAttributes(values, input, {"levelingpitch", "levelingroll"}, "input_");
    StoreTileAddress(values, "tilevrurl", input, "tilevrurl");

    if (input.attribute("leveltileurl")) {
        StoreTileAddress(values, "input_leveltileurl", input, "leveltileurl");
        StoreAttributes(values, input, {"leveltilesize", "overlap"}, "input_");
        if (TileLevels levels = ReadLevels(node, input); !levels.widths.empty()) {
            StoreLevels(values, levels);
            tour.tileLevels[node.id] = std::move(levels);
            tour.multiRes = true;
        }
    } else {
        StoreTiles(values, input);
    }
    StoreAttribute(values, "input_preview_color", input.child("preview"), "color");
    for (auto video : input.children("video")) StoreVideo(values, video);
}

void ReadPano2VrModel(const NodeReading& node, const pugi::xml_node& model) {
    auto text = [&](const char* name, const char* otherwise) { return GetAttribString(model, name, otherwise); };
    auto number = [&](const char* name, double otherwise) {
        return ReadGroupedNumber(model.attribute(name).value()).value_or(otherwise);
    };
    auto whole = [&](const char* name, int otherwise) { return GetAttribInt(model, name, otherwise); };
    std::string file = text("file", ""), orientation = text("orientation", "(0,0,0)"),
                position = text("position", "(0.0,0.0,0.0)");
    auto offset = ReadTriple(position), angle = ReadTriple(orientation);
    Json options = {
        {"file", file},
        {"loadonstart", whole("loadonstart", 0)},
        {"materials", whole("materials", 0)},
        {"orientation", orientation},
        {"position", position},
        {"scale", number("scale", 1)},
        {"revealspeed", number("revealspeed", 1)},
        {"revealtype", whole("revealtype", 0)},
        {"unitsperm", number("unitsperm", 1)},
        {"useintransitions", whole("useintransitions", 1)},
        {"distance", 0.0},
        {"worldvalues", true},
        {"spinX", 0.0},
        {"spinY", 0.0},
        {"spinZ", 0.0},
        {"grabbable", false},
        {"grabscale", 1.0},
        {"initialgravity", false},
        {"usegravity", false},
        {"isstatic", true},
        {"collide", false},
        {"weight", 1.0},
        {"floor", 0.0},
        {"resettimer", 1.0},
        {"resetdistance", 0.0},
        {"offsetX", offset[0]},
        {"offsetY", offset[1]},
        {"offsetZ", offset[2]},
        {"angleX", angle[0]},
        {"angleY", angle[1]},
        {"angleZ", angle[2]},
    };

    auto& models = node.reading.tour.modelDict[node.id];
    if (models.empty()) models.emplace_back();
    Record& record = models.front();
    record.Clear();
    record.Set("id", "3dmodel_" + node.id);
    record.Set("pan", "0");
    record.Set("tilt", "0");
    record.Set("file", file);
    record.Set("x_url", file);
    record.Set("description", WriteJson({{"modeloptions", std::move(options)}}));
}

} // namespace lumora
