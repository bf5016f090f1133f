#include "skin/reading/ElementProperties.h"

#include "LUMO-Skin-Core/CustomVariable.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "foundation/values/TextValues.h"
#include "skin/reading/SkinCreator.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

using PropertyEntry = std::pair<std::string, std::string>;

const std::string* FindProperty(const std::vector<PropertyEntry>& entries, std::string_view key) {
    std::string lower = LowerAscii(key);
    auto found = std::ranges::lower_bound(entries, lower, {}, &PropertyEntry::first);
    return found != entries.end() && found->first == lower ? &found->second : nullptr;
}

/// These children hold records of their own and no text.
bool IsNested(std::string_view name) {
    return name == "element" || name == "action" || name == "logicblock" || name == "modifier" ||
           name == "clonertitles";
}

void TellOfText(const ElementProperties& properties, std::string_view key) {
    if (const std::string& text = properties.GetDictString(key); !Trim(text).empty())
        SkinCreator::ReportMistake(fmt::format("The element \"{}\": its {} is no number: \"{:.60}\"",
                                               properties.GetDictString("id"), key, text));
}

} // namespace

ElementProperties::ElementProperties(const pugi::xml_node& node) {
    entries.reserve(size_t(std::distance(node.begin(), node.end())));
    for (auto& child : node.children()) {
        std::string_view name = child.name();
        if (child.type() != pugi::node_element || IsNested(name)) continue;
        bool joins = name.find("splitvalues") != name.npos && Has(name);
        Set(name, joins ? GetDictString(name) + "|" + InnerText(child) : InnerText(child));
    }
}

bool ElementProperties::Has(std::string_view key) const { return FindProperty(entries, key) != nullptr; }

const std::string& ElementProperties::GetDictString(std::string_view key) const {
    static const std::vector<PropertyEntry> defaults = {
        {"borderradius", "0"}, {"borderwidth", "0"}, {"hunit", "pixels"}, {"useheightcss", "0"}, {"usesafearea", "0"},
        {"usewidthcss", "0"},  {"usexposcss", "0"},  {"useyposcss", "0"}, {"wunit", "pixels"}};
    static const std::string none;
    const std::string* found = FindProperty(entries, key);
    if (!found) found = FindProperty(defaults, key);
    return found ? *found : none;
}

int ElementProperties::GetDictInt(std::string_view key, int fallback) const {
    auto number = ReadInteger(GetDictString(key));
    if (!number) TellOfText(*this, key);
    return number.value_or(fallback);
}

float ElementProperties::GetDictFloat(std::string_view key, float fallback) const {
    auto number = ReadGroupedNumber(GetDictString(key));
    if (!number) TellOfText(*this, key);
    return number && std::isfinite(float(*number)) ? float(*number) : fallback;
}

bool ElementProperties::GetDictBool(std::string_view key) const { return GetDictString(key) == "1"; }

bool ElementProperties::GetSwitch(std::string_view key) const {
    return CustomVariable::ReadBoolean(GetDictString(key));
}

void ElementProperties::Set(std::string_view key, std::string value) {
    std::string lower = LowerAscii(key);
    auto place = std::ranges::lower_bound(entries, lower, {}, &PropertyEntry::first);
    if (place != entries.end() && place->first == lower)
        place->second = std::move(value);
    else
        entries.emplace(place, std::move(lower), std::move(value));
}

} // namespace lumora
