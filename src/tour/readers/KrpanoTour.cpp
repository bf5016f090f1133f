#include "tour/readers/KrpanoTour.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/FileKinds.h"
#include "foundation/storage/VideoAddresses.h"
#include "foundation/values/TextValues.h"
#include "foundation/values/ViewAngles.h"
#include "hotspots/HotspotModes.h"
#include "panorama/TagHandler.h"
#include "tour/readers/KrpanoImages.h"
#include "tour/readers/TourMedia.h"

namespace lumora {

namespace {

class KrpanoReader {
public:
    KrpanoReader(TourReading& reading, const TourReadOptions& options)
        : reading(reading), tour(reading.tour), options(options) {}

    void Read(const std::vector<pugi::xml_node>& files) {
        // The field of view of scenes is not used, and the viewer's own is a vertical one.
        tour.currentFovMode = VerticalFov;
        for (auto& file : files) LookAhead(file);
        for (auto& file : files)
            for (auto child : file.children()) {
                std::string_view name = child.name();
                if (name == "scene") ReadScene(child);
                if (name == "media") ReadTourSounds(reading, child);
            }
        if (hasPictures) return;
        if (scenes.empty()) {
            reading.error = {Failure::Kind::NoScenes};
            if (std::ranges::any_of(files, [](auto& file) { return bool(file.child("include")); }))
                reading.error.detail = "the files that it includes are not read";
            return;
        }
        for (auto& file : files) NoteKind(file);
        using enum Failure::Kind;
        static constexpr std::pair<std::string_view, Failure::Kind> kinds[] = {{"video spheres", OnlyFilms},
                                                                               {"flat scenes", OnlyFlatScenes},
                                                                               {"cylinders", OnlyCylinders},
                                                                               {"spheres of one picture", OnlySpheres}};
        reading.error = {.kind = NoCubes, .facts = {"1.19"}};
        for (auto [name, kind] : kinds)
            if (kindNotShown == name) reading.error = {kind};
    }

private:
    void LookAhead(const pugi::xml_node& file) {
        if (auto start = file.attribute("startscene"); start && !tour.tourDict.Has("start"))
            tour.tourDict.Set("start", start.value());
        if (!tour.tourDict.Has("tour_title")) StoreAttribute(tour.tourDict, "tour_title", file, "title");
        for (auto scene : file.children("scene")) {
            scenes.emplace(LowerAscii(scene.attribute("name").value()), scene);
            for (auto image : scene.children("image"))
                if (std::string_view(image.attribute("stereo").value()) == "true") tour.stereoPairs = true;
        }
    }

    void NoteKind(const pugi::xml_node& scene) {
        if (kindNotShown.empty()) kindNotShown = KrpanoKindNotShown(scene);
    }

    void ReadScene(const pugi::xml_node& scene) {
        std::string id = scene.attribute("name").value(), set = std::to_string(tour.eyeNodePairs.size());
        if (id.empty()) id = fmt::format("scene{}", reading.nodeOrder.size() + 1);
        bool isNew = reading.BeginNode(id);

        Record& values = tour.panoDict[id] = {};
        for (const char* key :
             {"stereo", "flat", "view_start_pan", "view_pannorth", "view_start_tilt", "view_start_fov"})
            values.Set(key, "0");
        values.Set("panorama_stereoid", set);
        values.Set("userdata_title", scene.attribute("title").value());
        if (auto effect = scene.attribute("effect"))
            values.Set("userdata_tags", std::string("effect=") + effect.value());
        for (auto* records : {&tour.hotspotsDict, &tour.flaresDict, &tour.webelementsDict, &tour.audioDict,
                              &tour.imageDict, &tour.videoDict, &tour.modelDict})
            (*records)[id].clear();

        NodeReading node{reading, options, id, set, values};
        for (auto& mistake : TagHandler::FindMistakes(Scope::Pano, values["userdata_tags"])) node.Mistake(mistake);
        if (ReadKrpanoImages(node, scene)) hasPictures = true;
        NoteKind(scene);
        for (auto child : scene.children()) {
            std::string_view name = child.name();
            if (name == "view") {
                values.Set("view_start_pan", Reversed(node, child, "hlookat"));
                values.Set("view_pannorth", Reversed(node, child, "heading"));
            }
            if (name == "hotspot") ReadHotspot(node, child);
            if (name == "lensflare") ReadFlare(node, child);
            if (name == "media") ReadNodeMedia(node, child);
        }
        if (isNew) tour.eyeNodePairs.push_back({id});
        if (tour.stereoPairs) AddRightEye(id, isNew);
    }

    /// krpano counts angles in the other direction.
    static std::string Reversed(const NodeReading& node, const pugi::xml_node& element, const char* name) {
        Record angle;
        node.StoreNumber(angle, "value", element, name);
        float value = ParseFloat(angle["value"], 0);
        return value == 0 ? "0" : WriteNumber(-value);
    }

    void ReadFlare(const NodeReading& node, const pugi::xml_node& flare) {
        Record& record = tour.flaresDict[node.id].emplace_back();
        record.Set("panorama_stereoid", node.set);
        StoreAttribute(record, "id", flare, "name");
        StoreAttribute(record, "type", flare, "set");
        StoreAttribute(record, "blinding", flare, "blind");
        StoreAttribute(record, "alpha", flare, "alpha");
        record.Set("pan", Reversed(node, flare, "ath"));
        record.Set("tilt", Reversed(node, flare, "atv"));
    }

    void ReadHotspot(const NodeReading& node, const pugi::xml_node& element) {
        Record& hotspot = tour.hotspotsDict[node.id].emplace_back();
        hotspot.Set("type", "Normal");
        hotspot.Set("pan", Reversed(node, element, "ath"));
        hotspot.Set("tilt", Reversed(node, element, "atv"));
        ReadCorners(node, hotspot, element);
        hotspot.Set("panorama_stereoid", node.set);
        StoreAttribute(hotspot, "id", element, "name");
        StoreAttribute(hotspot, "skinid", element, "style");
        StoreAttributes(hotspot, element, {"target", "onclick", "onhover"});
        HotspotModes::none.GiveTo(hotspot);
        hotspot.Set("x_enabled", "false");

        if (auto scene = element.attribute("linkedscene")) {
            LinkScene(hotspot, scene.value());
        } else if (auto action = element.attribute("onclick")) {
            static const Pattern loadScene(R"(loadscene\(\s*['"]?([^,()'"]+)[,)'"])", Pattern::IgnoreCase);
            if (auto match = loadScene.Find(action.value())) LinkScene(hotspot, std::string(Trim((*match)[1])));
        } else if (std::string url = element.attribute("url").value(); !url.empty()) {
            hotspot.Set("url", url);
            LinkAddress(hotspot, url);
        }
        if (hotspot["x_enabled"] == "false")
            node.Mistake(fmt::format("the hotspot \"{}\" leads to no scene, and is passed over", hotspot["id"]));
    }

    /// A hotspot with corners is an area, and has no place of its own.
    static void ReadCorners(const NodeReading& node, Record& hotspot, const pugi::xml_node& element) {
        auto points = element.children("point");
        if (std::distance(points.begin(), points.end()) < 3) return;
        std::string corners;
        for (auto point : points) {
            std::string pan = Reversed(node, point, "ath"), tilt = Reversed(node, point, "atv");
            if (corners.empty()) {
                hotspot.Set("pan", pan);
                hotspot.Set("tilt", tilt);
            }
            corners += tilt + "|" + pan + "|";
        }
        hotspot.Set("type", "Poly");
        hotspot.Set("polytype", "vertex");
        hotspot.Set("vertices", corners);
    }

    /// krpano finds scenes in any letter case.
    void LinkScene(Record& hotspot, std::string name) {
        if (auto scene = scenes.find(LowerAscii(name)); scene != scenes.end()) {
            name = scene->second.attribute("name").value();
            hotspot.Set("title", scene->second.attribute("title").value());
        }
        hotspot.Set("url", name);
        hotspot.Set("x_targetnode", std::move(name));
        HotspotModes::node.GiveTo(hotspot);
        hotspot.Set("x_enabled", "true");
    }

    void LinkAddress(Record& hotspot, const std::string& url) {
        std::string kind = GetFileType(url);
        using namespace HotspotModes;
        auto set = [&](const HotspotMode& mode, std::string address) {
            mode.GiveTo(hotspot);
            hotspot.Set("x_url", std::move(address));
        };
        if (FileKinds::Is(FileKinds::imageFormats, kind)) return set(image, url);
        if (FileKinds::Is(FileKinds::videoFormats, kind) || IsVideoService(url)) return set(video, url);
        if (std::string film = VideoServiceAddress(hotspot["skinid"], url); !film.empty()) return set(video, film);
        if (ContainsIgnoringCase(url, ".xml")) return set(xml, url);
        auto parts = Split(url, "#");
        if (parts.size() > 1) hotspot.Set("x_tourtargetnode", parts[1]);
        set(HotspotModes::url, TourPage(parts[0]));
    }

    /// In a tour for both eyes, every scene gets a second node that differs only in its pictures.
    void AddRightEye(const std::string& id, bool isNew) {
        std::string right = id + std::string(FileKinds::stereoSuffix);
        if (isNew) tour.eyeNodePairs.back().push_back(right);
        tour.panoDict[right] = tour.panoDict[id];
        for (auto* records : {&tour.hotspotsDict, &tour.flaresDict, &tour.audioDict, &tour.imageDict, &tour.videoDict})
            (*records)[right] = (*records)[id];
        if (auto levels = tour.tileLevels.find(id); levels != tour.tileLevels.end())
            tour.tileLevels[right] = TileLevels(levels->second);
        ChooseKrpanoEye(tour, id, 0);
        ChooseKrpanoEye(tour, right, 1);
    }

    TourReading& reading;
    TourData& tour;
    const TourReadOptions& options;
    /// The scenes by their names in lower case.
    std::unordered_map<std::string, pugi::xml_node> scenes;
    bool hasPictures = false;
    std::string_view kindNotShown;
};

} // namespace

void ReadKrpanoTour(TourReading& reading, const std::vector<pugi::xml_node>& files, const TourReadOptions& options) {
    KrpanoReader(reading, options).Read(files);
}

} // namespace lumora
