/*
 * Lists what the clones of a cloner show, as one set of placeholder values for each clone.
 * ReadCloneTable finds the rows of a table in the tour's data, the skin's script or the XML.
 * ListCloneValues picks the source by its name and turns rows, nodes, floorplans or languages into
 * values.
 */
#include "skin/types/CloneSources.h"

#include "engine/base/Texts.h"
#include "foundation/language/ProjectTranslation.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "state/skin/SkinPlaceholders.h"

#include <set>
#include <span>

namespace lumora {

namespace {

CloneValues TitledClone(const std::string& tag, const std::string& title) {
    return {.placeHolders = {{"$(ctag)", tag}, {"$(ctitle)", title}}};
}

/// The nodes with all these tags, in their order; of a pair for both eyes, only the first.
std::vector<std::string> NodesWith(const std::vector<std::string>& tags) {
    std::set<std::string> otherEyes;
    // Each entry needs at least one id. Of the pair "node1", "node2" the second is passed over.
    for (auto& place : TourState::open.eyeNodePairs) otherEyes.insert(place.begin() + 1, place.end());
    std::vector<std::string> nodes;
    for (const std::string& node : SkinPlaceholders::nodeOrder) {
        if (node == "masternode" || otherEyes.contains(node)) continue;
        auto own = Split(TourState::UserData(node)["$(tags)"], "|");
        // Whole tags are compared, so "hall" doesn't match a node tagged "hallway". Without any
        // tags asked for, the condition holds for every node.
        if (std::ranges::all_of(tags, [&](auto& tag) { return std::ranges::find(own, tag) != own.end(); }))
            nodes.push_back(node);
    }
    return nodes;
}

std::vector<CloneValues> RowClones(std::span<const CloneItem> table) {
    std::vector<CloneValues> all;
    for (const CloneItem& row : table) {
        CloneValues& clone = all.emplace_back(TitledClone(row.tag, row.title));
        clone.placeHolders["$(cdesc)"] = row.description;
        // A row without a tag counts all nodes. A list with one empty tag would instead look for
        // nodes that have such a tag.
        auto tags = row.tag.empty() ? std::vector<std::string>() : std::vector{row.tag};
        clone.placeHolders["$(cnodecount)"] = std::to_string(NodesWith(tags).size());
        clone.tag = row.tag;
    }
    return all;
}

std::vector<CloneValues> NodeClones(const std::vector<std::string>& tags) {
    using Alias = std::pair<const char*, const char*>;
    static constexpr Alias aliases[] = {
        {"$(ctitle)", "$(ut)"}, {"$(cdesc)", "$(ud)"}, {"$(hs)", "$(ut)"}, {"$(hd)", "$(ud)"}, {"$(hu)", "$(unode)"}};
    std::vector<CloneValues> all;
    for (const std::string& node : NodesWith(tags)) {
        OrderedMap<std::string> values = TourState::UserData(node);
        // Set before the aliases are filled in, because "$(hu)" takes its value from here.
        values["$(unode)"] = node;
        // The value is copied first, since adding the alias may move what the map stores.
        for (auto [alias, original] : aliases) values[alias] = std::string(values[original]);
        all.push_back({.placeHolders = std::move(values), .node = node});
    }
    return all;
}

std::vector<CloneValues> FloorplanClones() {
    std::vector<CloneValues> all;
    for (auto& [id, map] : TourState::open.mapsDict)
        if (map["type"] == "file") all.push_back(TitledClone(id, map["title"]));
    return all;
}

std::vector<CloneValues> TranslationClones() {
    std::vector languages(ProjectTranslation::tourLanguages.begin(), ProjectTranslation::tourLanguages.end());
    // Sorted by code, so the order of the clones doesn't depend on how the languages are stored.
    std::ranges::sort(languages);
    std::vector<CloneValues> all;
    for (auto& [code, name] : languages) all.push_back(TitledClone(code, name));
    return all;
}

} // namespace

// The first source that has an entry is used, even when its table is empty. Tables of the tour and
// the script are asked only when the cloner is exposed.
std::vector<CloneItem> ReadCloneTable(const SkinElement& cloner) {
    std::vector<CloneItem> table;
    if (cloner.elementDict.GetSwitch("clonerexpose")) {
        // The cloner's id is tried first, then the description it is exposed under.
        for (auto& key : {cloner.skin_id, cloner.elementDict.GetDictString("clonerexposedescription")})
            if (auto* rows = TourState::open.skinData.menuTables.Find(key)) return *rows;
        auto& tables = SkinGlobals::skinJsData.ClonerElements;
        if (auto rows = tables.find(cloner.skin_id); rows != tables.end()) {
            for (auto& row : rows->second) table.push_back({row.tag, row.title, row.description});
            return table;
        }
    }
    for (pugi::xml_node row : cloner.xmlNode.children("clonertitles")) {
        auto parts = Split(row.text().get(), "|");
        // Missing parts become empty and surplus ones are dropped: "a|Hall" gives the tag "a", the
        // title "Hall" and no description.
        parts.resize(3);
        table.push_back({parts[0], parts[1], parts[2]});
        // One row more than the limit is kept, so the size of the table still shows that there
        // were too many.
        if (table.size() > mostClonedObjects) break;
    }
    return table;
}

std::vector<CloneValues> ListCloneValues(std::string_view source, const std::vector<CloneItem>& table,
                                         const std::vector<std::string>& tags) {
    // Tables from the tour or the script come uncut, so the same limit is applied here. The
    // smaller number is taken because a span can't give more rows than it has.
    if (source == "table") return RowClones(std::span(table).first(std::min(table.size(), mostClonedObjects + 1)));
    if (source == "nodes") return NodeClones(tags);
    if (source == "floorplans") return FloorplanClones();
    if (source == "translations") return TranslationClones();
    // An unknown source gives no clones.
    return {};
}

} // namespace lumora
