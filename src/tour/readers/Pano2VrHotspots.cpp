#include "tour/readers/Pano2VrHotspots.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/FileKinds.h"
#include "foundation/values/Misspelt.h"
#include "hotspots/HotspotModes.h"
#include "images/TextConverter.h"
#include "scripts/ScriptTexts.h"
#include "tour/readers/LegacyScripts.h"

#include <set>

namespace lumora {

namespace {

constexpr std::string_view Hooks[] = {"lumo_h_onclick", "lumo_h_onclose", "lumo_h_onenter", "lumo_h_onexit",
                                      "lumo_h_onstart"};

std::string Custom(std::string_view key) { return "customvar_" + std::string(key); }

bool Contains(std::string_view text, std::string_view part) { return text.find(part) != std::string_view::npos; }

/// Reads a hotspot from the file into its record.
class HotspotReader {
public:
    HotspotReader(const NodeReading& node, const pugi::xml_node& element) : node(node), element(element) {
        hotspot.Reserve(24);
    }

    /// False for a polygon without corners, which can't be shown.
    bool Read() {
        ReadCommon();
        ReadScripts();
        ReadQuestion();
        if (node.options.legacyQuizRemapToSkin) RemapQuestionSkin();
        if (std::string_view(element.name()) == "hotspot")
            ReadPoint();
        else if (!ReadPolygon())
            return false;
        FindMode();
        return true;
    }

    Record hotspot;

private:
    void ReadCommon() {
        StoreAttributes(hotspot, element, {"id", "skinid", "target", "url", "distance3D"});
        for (const char* name : {"title", "description"}) {
            std::string text = element.attribute(name).value();
            if (!text.empty()) hotspot.Set(name, HotspotWords(std::move(text)));
        }
        if (ContainsIgnoringCase(hotspot["description"], "<img"))
            node.Mistake(
                fmt::format("the text of the hotspot \"{}\" holds a picture, and texts show none", hotspot["id"]));
        hotspot.Set("panorama_stereoid", node.set);
        StoreAttribute(hotspot, "x_distance_org", element, "distance");
        if (std::string mistake = WhyNoNumber(element, "distance"); !mistake.empty()) node.Mistake(mistake);
        for (auto value : element.children("custompropertyvalue")) {
            std::string_view name = value.attribute("variablename").value();
            TellOfMisspelt(name);
            hotspot.Set(Custom(name), RewriteBracketVariables(value.attribute("value").value()));
        }
    }

    void TellOfMisspelt(std::string_view property) const {
        std::vector<std::string_view> known{"lumo_question", "lumo_script"};
        known.insert(known.end(), std::begin(Hooks), std::end(Hooks));
        std::string_view meant = NameMeantBy(property, known);
        if (!meant.empty() && meant != property)
            node.Mistake(fmt::format("the property \"{}\" of the hotspot \"{}\" does nothing: is \"{}\" meant?",
                                     property, hotspot["id"], meant));
    }

    void ReadScripts() {
        for (auto hook : Hooks)
            if (auto& script = hotspot[Custom(hook)]; !script.empty()) hotspot.Set(hook, RewriteKillSources(script));
        if (auto& script = hotspot["customvar_lumo_script"]; !script.empty()) ParseLegacyVrScript(script, hotspot);

        std::string description = hotspot["description"];
        if (size_t marker = LowerAscii(description).find("vrscript"); marker != std::string::npos) {
            ParseLegacyVrScript(description.substr(marker), hotspot);
            hotspot.Set("description", TrimEnd(description.substr(0, marker)));
        }
        for (auto hook : Hooks)
            if (std::string script = hotspot[hook]; !script.empty() && !hotspot.Has(Custom(hook)))
                hotspot.Set(Custom(hook), std::move(script));
    }

    void ReadQuestion() {
        FindQuestion();
        // Where the skin id promises a question, that tells of it.
        if (!hotspot["lumo_question"].empty() && !Contains(hotspot["lumo_question"], "{") &&
            !ContainsIgnoringCase(hotspot["skinid"], "_question"))
            node.Mistake(fmt::format("the hotspot \"{}\" is no question, as its property \"lumo_question\" has no JSON",
                                     hotspot["id"]));
    }

    /// A question has a value of its own or, in older tours, stands at the end of the description.
    void FindQuestion() {
        if (std::string question = hotspot["customvar_lumo_question"]; !question.empty())
            hotspot.Set("lumo_question", std::move(question));
        if (Contains(hotspot["lumo_question"], "{")) return;
        if (!ContainsIgnoringCase(hotspot["id"], "_question") && !ContainsIgnoringCase(hotspot["skinid"], "_question"))
            return;
        std::string description = hotspot["description"];
        size_t start = description.find('{'), end = description.rfind('}');
        if (start == std::string::npos || end == std::string::npos || end < start) return;
        hotspot.Set("lumo_question", description.substr(start, end + 1 - start));
        hotspot.Set("description", TrimEnd(description.erase(start, end + 1 - start)));
    }

    /// Older tours name the skins of their questions otherwise. They have these types and no newer ones.
    void RemapQuestionSkin() {
        static constexpr std::pair<std::string_view, const char*> skins[] = {
            {"multiplechoice", "ht_lumo_question_mc"}, {"locate", "ht_lumo_question_locate"},
            {"order", "ht_lumo_question_order"},       {"text", "ht_lumo_question_text"},
            {"number", "ht_lumo_question_number"},
        };
        const std::string &skin = hotspot["skinid"], &question = hotspot["lumo_question"];
        if (!Contains(skin, "_question") || Contains(skin, "_lumo_") || !Contains(question, "{")) return;
        static const Pattern firstName(R"re(^\s*\{\s*"([^"]*)")re");
        auto match = firstName.Find(question);
        std::string type = match ? (*match)[1] : std::string();
        for (auto [name, remapped] : skins)
            if (type == name) return hotspot.Set("skinid", remapped);
    }

    void ReadPoint() {
        hotspot.Set("type", "Normal");
        node.StoreNumber(hotspot, "pan", element, "pan");
        node.StoreNumber(hotspot, "tilt", element, "tilt");
        std::string image = element.attribute("customimage").value(), kind = GetFileType(image);
        if (FileKinds::Is(FileKinds::imageFormats, kind) || FileKinds::Is(FileKinds::vectorFormats, kind))
            hotspot.Set("customimage", std::move(image));
        else if (!image.empty())
            node.Mistake(fmt::format("the picture of hotspot \"{}\" is of no known kind: {}", hotspot["id"], image));
        StoreAttributes(hotspot, element, {"fov", "customimagewidth", "customimageheight", "use3D"});
    }

    bool ReadPolygon() {
        hotspot.Set("type", "Poly");
        StoreAttributes(hotspot, element,
                        {"border", "borderalpha", "bordercolor", "background", "backgroundalpha", "backgroundcolor"});
        std::string corners;
        for (auto child : element.children())
            if (std::string_view(child.name()) == "vertex")
                AddCorner(child, corners);
            else if (std::string_view(child.name()) == "polystring")
                corners = PolyString(child.text().get());
        hotspot.Set("vertices", corners);
        if (CountCorners(corners) < 3)
            node.Mistake(fmt::format("the area \"{}\" has fewer than three corners", hotspot["id"]));
        return !corners.empty();
    }

    /// A corner that was drawn twice counts once.
    static size_t CountCorners(std::string_view corners) {
        auto numbers = Split(corners, "|");
        std::set<std::pair<std::string, std::string>> places;
        for (size_t i = 1; i < numbers.size(); i += 2) places.emplace(numbers[i - 1], numbers[i]);
        return places.size();
    }

    /// A corner is "tilt|pan|", but "pan|tilt|" in a polystring: "polytype" tells which.
    void AddCorner(const pugi::xml_node& vertex, std::string& corners) {
        Record corner;
        node.StoreNumber(corner, "tilt", vertex, "tilt");
        node.StoreNumber(corner, "pan", vertex, "pan");
        if (corner.Size() < 2) return;
        hotspot.Set("polytype", "vertex");
        if (corners.empty())
            for (auto& [key, value] : corner) hotspot.Set(key, value);
        corners += corner["tilt"] + "|" + corner["pan"] + "|";
    }
    std::string PolyString(std::string text) {
        text = Replace(std::move(text), "/", "|");
        auto parts = Split(text, "|");
        if (parts.size() < 6) return {};
        hotspot.Set("polytype", "polystring");
        hotspot.Set("pan", parts[0]);
        hotspot.Set("tilt", parts[1]);
        return text;
    }

    void SetMode(const HotspotMode& mode, std::string address = {}, bool enabled = false) {
        mode.GiveTo(hotspot);
        hotspot.Set("x_enabled", enabled ? "true" : "false");
        if (!address.empty()) hotspot.Set("x_url", std::move(address));
        if (&mode == &HotspotModes::model) {
            auto& models = node.reading.tour.modelDict[node.id];
            if (models.empty()) models.emplace_back();
            models.push_back(hotspot);
        }
    }

    /// Finds out what a click does; the first rule that fits decides.
    void FindMode() {
        using namespace HotspotModes;
        std::string url = hotspot["url"], skin = hotspot["skinid"];
        if (ContainsIgnoringCase(skin, "_question") || Contains(hotspot["lumo_question"], "{")) {
            node.reading.tour.tourHasQuestions = true;
            return SetMode(question, url, true);
        }
        if (url.empty()) return SetMode(none);
        const HotspotMode& mode = HotspotMode::ForLink(url);
        if (&mode == &command) {
            SetCommand(url);
            return SetMode(mode, url, true);
        }
        if (&mode == &HotspotModes::node) {
            hotspot.Set("x_targetnode", Replace(Replace(url, "{", ""), "}", ""));
            return SetMode(mode, {}, true);
        }
        if (&mode == &tour) return SetMode(tour, SplitTargetNode(url), true);
        if (&mode != &HotspotModes::url) return SetMode(mode, url);
        if (std::string film = VideoServiceAddress(skin, url); !film.empty()) return SetMode(video, film);
        if (Contains(hotspot["id"], "_tour")) return SetMode(tour, TourPage(SplitTargetNode(url)));
        SetMode(HotspotModes::url, url);
    }

    void SetCommand(std::string_view url) {
        static constexpr std::pair<std::string_view, const char*> scripts[] = {{"menu", "vrscript:Menu();"},
                                                                               {"exit", "vrscript:Exit();"},
                                                                               {"gallery", "vrscript:Exit();"},
                                                                               {"restart", "vrscript:Restart();"}};
        for (auto [word, script] : scripts)
            if (ContainsIgnoringCase(url, word)) return hotspot.Set("description", script);
    }
    /// Stores the node behind "#", and returns the address before it.
    std::string SplitTargetNode(const std::string& url) {
        auto parts = Split(url, "#");
        if (parts.size() > 1) hotspot.Set("x_targetnode", parts[1]);
        return parts[0];
    }

    const NodeReading& node;
    const pugi::xml_node& element;
};

} // namespace

void ReadPano2VrHotspots(const NodeReading& node, const pugi::xml_node& hotspots) {
    auto& records = node.reading.tour.hotspotsDict[node.id];
    for (auto child : hotspots.children()) {
        std::string_view name = child.name();
        if (name == "label") {
            StoreAttributes(node.values, child,
                            {"enabled", "width", "height", "wordwrap", "textcolor", "textalpha", "background",
                             "backgroundalpha", "backgroundcolor", "border", "borderalpha", "bordercolor",
                             "borderradius"},
                            "label_");
        } else if (name == "polystyle") {
            StoreAttributes(node.values, child,
                            {"mode", "handcursor", "background", "backgroundalpha", "backgroundcolor", "border",
                             "borderalpha", "bordercolor"},
                            "polystyle_");
        } else if (name == "hotspot" || name == "polyhotspot") {
            HotspotReader reader(node, child);
            if (reader.Read()) records.push_back(std::move(reader.hotspot));
        }
    }
}

std::string AuthoredWords(std::string text) {
    return Contains(text, "ggmarkdown") ? TextConverter::ConvertHTMLtoTMP(text) : text;
}

std::string HotspotWords(std::string text) { return RewriteBracketVariables(AuthoredWords(std::move(text))); }

} // namespace lumora
