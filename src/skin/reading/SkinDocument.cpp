#include "skin/reading/SkinDocument.h"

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

} // namespace

SkinDocument SkinDocument::MergeSkinTemplate(std::string_view skinXml, std::string_view templateXml) {
    // Elements that are nested too deeply are left out when the others are made.
    XmlResult read = ParseXml(skinXml, std::string::npos);
    if (!read) return {.mistake = "The skin can't be read: " + read.error};
    pugi::xml_node skin = read.document->select_node("//skin").node();
    if (!skin) return {.mistake = "The skin's file holds no <skin>"};
    if (!skin.child("version") && !skin.child("elements"))
        return {.mistake = "The skin's file is of an old form: export it with Pano2VR 6 or later"};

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
