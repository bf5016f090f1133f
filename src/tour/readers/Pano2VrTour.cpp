#include "tour/readers/Pano2VrTour.h"

#include "LUMO-Tools/Versions.h"
#include "engine/base/Json.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/values/JsonPiece.h"
#include "foundation/values/Misspelt.h"
#include "foundation/values/TextValues.h"
#include "panorama/TagHandler.h"
#include "scripts/ScriptTexts.h"
#include "tour/readers/Pano2VrHotspots.h"
#include "tour/readers/Pano2VrImages.h"
#include "tour/readers/TourMedia.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <map>
#include <set>

namespace lumora {

namespace {

constexpr std::initializer_list<const char*> UserDataNames = {"title",     "description", "author", "datetime",
                                                              "copyright", "source",      "info",   "comment",
                                                              "latitude",  "longitude",   "tags",   "customnodeid"};

std::string TitleOf(const pugi::xml_node& element) { return AuthoredWords(element.attribute("title").value()); }

class TourFileReader {
public:
    TourFileReader(TourReading& reading, const pugi::xml_node& file, const TourReadOptions& options)
        : reading(reading), tour(reading.tour), file(file), options(options) {}

    void Read() {
        StoreAttributes(tour.tourDict, file, {"start", "appversion", "apprev", "hassounds"});
        StoreAttribute(tour.tourDict, "thumbnail", file, "preview");
        StoreAttributes(tour.tourDict, file, {"author"}, "tour_");
        tour.tourDict.Set("tour_title", TitleOf(file));

        const std::string& version = tour.tourDict["appversion"];
        if (!IsVersionSupported(options.supportsPano2vrVersion, version)) {
            reading.error = {.kind = Failure::Kind::OtherVersion, .facts = {version, options.supportsPano2vrVersion}};
            return;
        }
        if (!LookAhead()) {
            reading.error = {Failure::Kind::NoPanoramas};
            return;
        }
        if (tour.stereoPairs) NoteWays();
        for (auto child : file.children()) {
            std::string_view name = child.name();
            if (name == "panorama") ReadNode(child);
            if (name == "media") ReadTourSounds(reading, child);
            if (name == "masternode") ReadMasterNode(child);
            if (name == "map") ReadMap(child);
        }
        if (tour.stereoPairs) FinishPairs();
    }

private:
    /// Finds the settings that decide how nodes are read; false when no node has a picture.
    bool LookAhead() {
        bool hasInput = false;
        for (auto panorama : file.children("panorama")) {
            if (panorama.child("input")) hasInput = true;
            for (auto userData : panorama.children("userdata")) {
                std::string_view tags = userData.attribute("tags").value();
                for (auto& tag : Split(LowerAscii(tags), "|")) {
                    if (tag == "stereo" || tag == "stereoreverse") {
                        tour.stereoPairs = true;
                        if (pairsWantedBy.empty()) pairsWantedBy = panorama.attribute("id").value();
                    }
                    if (tag == "stereoreverse") tour.stereoReverse = true;
                    if (tag == "usetruenorth") tour.useTrueNorth = true;
                }
                if (tags.find("tourpreview") != std::string_view::npos) tour.tourPreview = true;
            }
        }
        for (auto property : file.children("customproperty")) ReadVariable(property);
        return hasInput;
    }

    void ReadVariable(const pugi::xml_node& property) {
        std::string_view type = property.attribute("variabletype").value();
        TourVariable variable{property.attribute("variablename").value(),
                              type == "1"   ? "number"
                              : type == "2" ? "boolean"
                                            : "text",
                              property.attribute("defaultvalue").value()};
        auto tell = [&](std::string_view mistake) {
            reading.mistakes.push_back(fmt::format("The project's variable \"{}\" {}", variable.name, mistake));
        };
        if (type == "1" && !variable.value.empty() && !ReadNumber(variable.value))
            tell(fmt::format("is a number, and can't begin as \"{}\"", variable.value));
        auto isSame = [&](const TourVariable& other) { return EqualsIgnoringCase(other.name, variable.name); };
        if (std::ranges::any_of(tour.variables, isSame)) return tell("is there twice: the first one counts");
        tour.variables.push_back(std::move(variable));
    }

    void ReadNode(const pugi::xml_node& panorama) {
        std::string id = panorama.attribute("id").value();
        if (id.empty()) id = fmt::format("node{}", reading.nodeOrder.size() + 1);
        bool isNew = reading.BeginNode(id);
        // A node that holds both eyes' pictures ends the pairing of nodes, for itself and all that follow.
        if (std::string_view(panorama.child("input").attribute("stereo").value()) == "1") tour.stereoPairs = false;
        if (!tour.stereoPairs || AreTwoPlaces(lastNode, id)) pairOpen = false;
        lastNode = id;
        std::string set = std::to_string(tour.eyeNodePairs.size() - (pairOpen ? 1 : 0));

        Record& values = tour.panoDict[id] = {};
        values.Reserve(48);
        values.Set("panorama_stereoid", set);
        values.Set("stereo", "0");
        values.Set("flat", "0");
        for (auto* records : {&tour.hotspotsDict, &tour.flaresDict, &tour.webelementsDict, &tour.audioDict,
                              &tour.imageDict, &tour.videoDict, &tour.modelDict, &tour.mapCoordsDict})
            (*records)[id].clear();

        NodeReading node{reading, options, id, set, values};
        for (auto child : panorama.children()) {
            std::string_view name = child.name();
            if (name == "input") ReadPano2VrInput(node, child);
            if (name == "model") ReadPano2VrModel(node, child);
            if (name == "view") ReadView(node, child);
            if (name == "userdata") ReadUserData(node, child);
            if (name == "hotspots") ReadPano2VrHotspots(node, child);
            if (name == "media") ReadNodeMedia(node, child);
        }
        if (isNew) AddToNodeSet(id);
    }

    void NoteWays() {
        for (auto panorama : file.children("panorama"))
            for (auto hotspots : panorama.children("hotspots"))
                for (auto hotspot : hotspots.children())
                    waysTo[hotspot.attribute("url").value()].insert(panorama.attribute("id").value());
    }

    /// Whether one of the nodes leads to the other, or any node leads to both. Then they are no pair for both eyes: the
    /// marks of such a place are there twice, and the left eye's open only left nodes, the right eye's only right ones.
    bool AreTwoPlaces(const std::string& one, const std::string& other) {
        auto &toOne = waysTo[fmt::format("{{{}}}", one)], &toOther = waysTo[fmt::format("{{{}}}", other)];
        return toOne.contains(other) || toOther.contains(one) ||
               std::ranges::any_of(toOne, [&](auto& from) { return toOther.contains(from); });
    }

    void AddToNodeSet(const std::string& id) {
        if (pairOpen) {
            auto& pair = tour.eyeNodePairs.back();
            pair.insert(tour.stereoReverse ? pair.begin() : pair.end(), id);
            pairOpen = false;
        } else {
            tour.eyeNodePairs.push_back({id});
            pairOpen = tour.stereoPairs;
        }
    }

    void FinishPairs() {
        if (std::ranges::any_of(tour.eyeNodePairs, [](auto& set) { return set.size() > 1; })) return;
        tour.stereoPairs = false;
        reading.mistakes.push_back(fmt::format("Node \"{}\": the tag \"Stereo\" is for tours with two nodes for each "
                                               "place, one for each eye, and this one has no such pair",
                                               pairsWantedBy));
    }

    void ReadView(const NodeReading& node, const pugi::xml_node& view) {
        node.StoreNumber(node.values, "view_pannorth", view, "pannorth");
        int fovMode = ReadInteger(view.attribute("fovmode").value()).value_or(0);
        node.values.Set("view_fovmode", std::to_string(fovMode));
        tour.currentFovMode = fovMode;
        for (auto start : view.children("start"))
            for (const char* name : {"pan", "tilt", "fov"})
                node.StoreNumber(node.values, std::string("view_start_") + name, start, name);
    }

    void ReadUserData(const NodeReading& node, const pugi::xml_node& userData) {
        StoreAttributes(node.values, userData, UserDataNames, "userdata_");
        StoreAttributes(node.values, userData, {"altitude", "heading"}, "userdata_");
        for (auto& mistake : TagHandler::FindMistakes(Scope::Pano, node.values["userdata_tags"])) node.Mistake(mistake);
        // A node with user data is known by its title.
        node.values.Set("userdata_title", TitleOf(userData));
        for (auto place : userData.children("mapcoords"))
            StoreAttributes(tour.mapCoordsDict[node.id].emplace_back(), place,
                            {"mapid", "x", "y", "x_floorplan_percent", "y_floorplan_percent"});
        for (auto property : userData.children("custompropertyvalue")) {
            std::string name = property.attribute("variablename").value();
            if (name.empty()) continue;
            std::string value = RewriteBracketVariables(property.attribute("value").value());
            if (name == "lumo_script_start" || name == "lumo_onstart") name = "lumo_n_onstart";
            if (name != "lumo_n_onstart" && !NameMeantBy(name, {"lumo_n_onstart"}).empty())
                node.Mistake(fmt::format("the property \"{}\" does nothing: is \"lumo_n_onstart\" meant?", name));
            if (name == "lumo_n_onstart") value = RewriteKillSources(std::move(value));
            node.values.Set("userdata_custom_" + name, std::move(value));
        }
    }

    void ReadMasterNode(const pugi::xml_node& master) {
        for (auto child : master.children()) {
            std::string_view name = child.name();
            if (name == "userdata") {
                StoreAttributes(tour.tourDict, child, UserDataNames, "masternode_");
                for (auto& mistake : TagHandler::FindMistakes(Scope::Tour, tour.tourDict["masternode_tags"]))
                    reading.mistakes.push_back("The whole tour: " + mistake);
                tour.tourDict.Set("masternode_title", TitleOf(child));
                // In most exports, only this element names the tour.
                if (tour.tourDict["tour_title"].empty()) tour.tourDict.Set("tour_title", TitleOf(child));
                ReadSkinData();
            } else if (name == "translations") {
                reading.translations = child;
            } else if (name == "hotspots") {
                StoreAttributes(tour.tourDict, child, {"smoothmovement"}, "masternode_hotspots_");
                StoreAttributes(tour.tourDict, child.child("label"),
                                {"background", "backgroundalpha", "backgroundcolor", "border", "borderalpha",
                                 "bordercolor", "borderradius", "enabled", "height", "textalpha", "textcolor", "width",
                                 "wordwrap"},
                                "masternode_hotspots_label_");
                StoreAttributes(
                    tour.tourDict, child.child("polystyle"),
                    {"backgroundalpha", "backgroundcolor", "borderalpha", "bordercolor", "handcursor", "mode"},
                    "masternode_hotspots_polystyle_");
            }
        }
    }

    /// The comment may hold a block of values for the skin; the rest of it stays the comment.
    void ReadSkinData() {
        std::string comment = tour.tourDict["masternode_comment"];
        if (comment.find("SkinData") == std::string::npos) return;
        static const Pattern start(R"(\{\s*"SkinData":)");
        auto block = start.Find(comment);
        if (!block) return;
        auto next = start.Find(comment, block->end);
        std::string text = comment.substr(block->start, next ? next->start - block->start : std::string::npos);
        tour.tourDict.Set("masternode_comment", TrimEnd(comment.substr(0, block->start)));

        std::string error;
        auto json = ParseJsonPiece(text, &error);
        const Json* data = json ? FindMember(*json, "SkinData") : nullptr;
        if (!data) {
            reading.mistakes.push_back("The skin data in the tour's comment can't be read: " + error);
            return;
        }
        if (auto* parameters = FindMember(*data, "Parameters"); parameters && parameters->is_object())
            for (auto& [key, value] : parameters->items())
                if (value.is_string()) tour.skinData.parameters[key] = value.get<std::string>();
        if (auto* tables = FindMember(*data, "MenuTables"); tables && tables->is_object())
            for (auto& [element, rows] : tables->items())
                for (auto& row : rows) {
                    auto& item = tour.skinData.menuTables[element].emplace_back();
                    Fill(row, "Tag", item.tag);
                    Fill(row, "Title", item.title);
                    Fill(row, "Description", item.description);
                }
    }

    void ReadMap(const pugi::xml_node& map) {
        std::string id = map.attribute("id").value();
        if (tour.mapsDict.Empty()) tour.tourDict.Set("first_floorplan", id);
        StoreAttributes(tour.mapsDict[id] = {}, map,
                        {"id", "title", "type", "index", "width", "height", "tileformat", "transparent", "zoomlevel",
                         "zoomlevels", "bgcolor", "floorplannernorth", "crispedges", "mapprovider", "mapstyle",
                         "maplimits", "mapmaxzoom", "mapurltemplate"});
    }

    TourReading& reading;
    TourData& tour;
    const pugi::xml_node& file;
    const TourReadOptions& options;
    /// On: the last node set waits for the node of the other eye.
    bool pairOpen = false;
    std::string lastNode;
    /// The nodes with a mark that has this link.
    std::map<std::string, std::set<std::string>> waysTo;
    /// The first node whose tags say that the tour has a node for each eye.
    std::string pairsWantedBy;
};

} // namespace

bool FixTourXml(pugi::xml_document& document) {
    auto root = document.document_element();
    if (std::string_view(root.name()) == "panorama") {
        auto tour = document.insert_child_before("tour", root);
        tour.append_attribute("start") = root.attribute("id").value();
        tour.append_move(root);
        root = tour;
    }
    return std::string_view(root.name()) == "tour";
}

void ReadPano2VrTour(TourReading& reading, const pugi::xml_node& tour, const TourReadOptions& options) {
    TourFileReader(reading, tour, options).Read();
}

} // namespace lumora
