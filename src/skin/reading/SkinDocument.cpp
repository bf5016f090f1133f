#include "skin/reading/SkinDocument.h"

#include "engine/base/Texts.h"

#include <fmt/format.h>

#include <map>

namespace lumora {

namespace {

using NodesByKey = std::map<std::string, pugi::xml_node>;

std::vector<pugi::xml_node> PartsOfSkins(const pugi::xml_document& document) {
    std::vector<pugi::xml_node> parts;
    auto skins = document.select_nodes("//skin");
    skins.sort();
    for (auto& skin : skins)
        for (auto& part : skin.node().children())
            if (part.type() == pugi::node_element) parts.push_back(part);
    return parts;
}

/// The children of this name, by the text of their child `key`.
NodesByKey IndexChildren(const pugi::xml_node& parent, const char* name, const char* key) {
    NodesByKey index;
    for (auto& child : parent.children(name)) index[ChildText(child, key)] = child;
    return index;
}

void MergeHotspotTemplateChildren(pugi::xml_node hotspot, const pugi::xml_node& fromTemplate) {
    // A skin may contain only the frame of this element, and leave its content to the template.
    constexpr std::string_view shell = "question_container";
    NodesByKey own = IndexChildren(hotspot, "element", "id");
    for (auto& child : fromTemplate.children("element")) {
        std::string id = ChildText(child, "id");
        if (id.empty()) continue;
        if (!own.contains(id))
            hotspot.append_copy(child);
        else if (id == shell && !own[id].child("element"))
            for (auto& content : child.children("element")) own[id].append_copy(content);
    }
}

void MergeTemplateElements(pugi::xml_node elements, const pugi::xml_node& fromTemplate) {
    NodesByKey own = IndexChildren(elements, "element", "id");
    // Skins also keep their hotspots in containers.
    for (auto& hotspot : elements.select_nodes(".//element[type='hotspot']"))
        own.try_emplace(ChildText(hotspot.node(), "id"), hotspot.node());
    for (auto& element : fromTemplate.children("element")) {
        std::string id = ChildText(element, "id");
        if (id.empty()) continue;
        if (!own.contains(id))
            own[id] = elements.append_copy(element);
        else if (ChildText(element, "type") == "hotspot")
            MergeHotspotTemplateChildren(own[id], element);
    }
}

void MergeTemplateParts(pugi::xml_node skin, const std::vector<pugi::xml_node>& parts) {
    NodesByKey variables = IndexChildren(skin, "variable", "name");
    for (auto& part : parts) {
        std::string_view kind = part.name();
        if (kind == "elements") {
            MergeTemplateElements(skin.child("elements") ? skin.child("elements") : skin.append_child("elements"),
                                  part);
        } else if (std::string name = ChildText(part, "name"); kind == "variable" && !name.empty()) {
            if (!variables.contains(name)) variables[name] = skin.append_copy(part);
        }
    }
}

/// How one axis of an element's place is written.
struct PlaceAxis {
    const char *place, *placeUnit, *size, *sizeUnit, *css, *usesCss;
};
constexpr PlaceAxis placeAxes[] = {{"x", "xunit", "width", "wunit", "xposcss", "usexposcss"},
                                   {"y", "yunit", "height", "hunit", "yposcss", "useyposcss"}};

std::string WithUnit(const std::string& number, const std::string& unit) {
    return (number.empty() ? "0" : number) + (unit == "percent" ? "%" : "px");
}

void SetChildText(pugi::xml_node node, const char* name, const std::string& text) {
    (node.child(name) ? node.child(name) : node.append_child(name)).text().set(text.c_str());
}

/// Lengths of an old skin, from the anchor's point to the element's leading edge, become those that we read: from there
/// to the element's middle or, counted backwards, to its trailing edge.
void PlaceByAnchor(pugi::xml_node element, const PlaceAxis& axis, bool toMiddle) {
    std::string size =
        fmt::format("({} + 2 * {})", WithUnit(ChildText(element, axis.size), ChildText(element, axis.sizeUnit)),
                    WithUnit(ChildText(element, "borderwidth"), {}));
    std::string unit = ChildText(element, axis.placeUnit);
    auto convert = [&](const std::string& place) {
        std::string from = WithUnit(place, unit);
        return toMiddle ? fmt::format("calc({} + 0.5 * {})", from, size)
                        : fmt::format("calc(-1 * ({} + {}))", from, size);
    };
    SetChildText(element, axis.css, convert(ChildText(element, axis.place)));
    SetChildText(element, axis.usesCss, "1");
    for (auto& value : element.select_nodes("logicblock[logicproperty='position']/expression/newvalue")) {
        auto parts = Split(InnerText(value.node()), "/");
        std::string& place = parts[std::min(size_t(&axis - placeAxes), parts.size() - 1)];
        if (parts.size() != 2 || !ReadNumber(place)) continue;
        place = convert(place);
        value.node().text().set(Join(parts, "/").c_str());
    }
}

void PlaceByAnchors(const pugi::xml_node& skin) {
    for (auto& found : skin.select_nodes(".//element")) {
        int anchor = found.node().child("anchor").text().as_int();
        for (auto [axis, point] : {std::pair(&placeAxes[0], anchor % 3), {&placeAxes[1], anchor / 3}})
            if (point > 0) PlaceByAnchor(found.node(), *axis, point == 1);
    }
}

} // namespace

SkinDocument SkinDocument::MergeSkinTemplate(std::string_view skinXml, std::string_view templateXml) {
    // Elements that are nested too deeply are left out when the others are made.
    XmlResult read = ParseXml(skinXml, std::string::npos);
    if (!read) return {.mistake = "The skin can't be read: " + read.error};
    pugi::xml_node skin = read.document->select_node("//skin").node();
    if (!skin) return {.mistake = "The skin's file holds no <skin>"};
    if (!skin.child("version") && !skin.child("elements"))
        return {.mistake = "The skin's file is of an old form: export it with Pano2VR 5 or later"};
    constexpr int oldPlaces = 2;
    if (skin.child("version").text().as_int(oldPlaces + 1) <= oldPlaces) PlaceByAnchors(skin);

    SkinDocument result;
    if (!templateXml.empty()) {
        if (XmlResult added = ParseXml(templateXml))
            MergeTemplateParts(skin, PartsOfSkins(*added.document));
        else
            result.mistake = "The skin's template can't be read: " + added.error;
    }
    result.parts = PartsOfSkins(*read.document);
    result.document = std::move(read.document);
    return result;
}

} // namespace lumora
