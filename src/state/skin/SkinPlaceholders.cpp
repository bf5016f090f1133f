#include "state/skin/SkinPlaceholders.h"

#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/values/ViewAngles.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <algorithm>
#include <functional>

namespace lumora {

namespace {

using Values = OrderedMap<std::string>;
using LookUp = std::function<const std::string*(const std::string& token, const std::string& name)>;

/// Values may hold placeholders again, so a few letters could grow to fill the memory.
constexpr size_t mostInserted = 4 << 20;

/// What stands before the first node; tokens that only a skin's hotspots and clones know are empty outside them.
Values FirstValues() {
    Values values{{"$(n)", "Unknown status"}, {"$(ao)", "Rectilinear"}};
    for (auto* token : {"$(b)", "$(t)", "$(B)", "$(T)", "$(p)"}) values[token] = "0";
    for (auto* name : {"upt",  "upd",    "upa",        "upe",   "upc",    "ups",  "upi",  "upo",  "hid", "hs",   "hd",
                       "hu",   "ht",     "hc",         "hat",   "hap",    "r",    "hDm",  "hDk",  "hDf", "hDmi", "hDy",
                       "ctag", "ctitle", "cnodecount", "ut",    "ud",     "ua",   "ue",   "uc",   "us",  "ui",   "uo",
                       "lat",  "lng",    "un",         "unode", "ucnode", "node", "next", "prev", "back"})
        values[fmt::format("$({})", name)];
    return values;
}

Values& Known() {
    static Values known = FirstValues();
    return known;
}

struct ViewPlaceholder {
    std::string_view token;
    float (*value)();
};
constexpr ViewPlaceholder view[] = {
    {"$(ap)", GetCameraPan},
    {"$(an)", [] { return GetCameraPanNorth(NodeState::currentNorthPan); }},
    {"$(at)", GetCameraTilt},
    {"$(ar)", GetCameraRoll},
    {"$(af)", [] { return GetCameraFov(TourState::open.currentFovMode); }},
    // Only as the target of a jump do they say more.
    {"$(fwd)", nullptr},
    {"$(bwd)", nullptr},
};

bool TellsView(std::string_view text) {
    return std::ranges::any_of(view, [&](auto& placeholder) { return text.find(placeholder.token) != text.npos; });
}

/// What tours tell of themselves and of each node, by the letter of its placeholder.
constexpr std::pair<char, std::string_view> userData[] = {{'t', "title"},    {'d', "description"}, {'a', "author"},
                                                          {'e', "datetime"}, {'c', "copyright"},   {'s', "source"},
                                                          {'i', "info"},     {'o', "comment"}};

void SetNodeVariables(const Record& node) {
    constexpr std::string_view custom = "userdata_custom_";
    for (auto& [key, value] : node) {
        if (!key.starts_with(custom)) continue;
        std::string name = key.substr(custom.size());
        if (SkinVariables::HasVariable(name))
            SkinVariables::SetVariableValue(name, VariableOperation::Set, value, true);
        else
            SkinVariables::CreateVariable(name, "text", value, "Node user data variable");
    }
}

/// "$node" becomes "$(node)".
std::string WithParentheses(std::string_view text) {
    static const Pattern bare(R"(\$([a-zA-Z_]\w*))");
    if (text.find('$') == text.npos) return std::string(text);
    return bare.ReplaceAll(text, [](const Pattern::Match& match) { return "$(" + match[1] + ")"; });
}

} // namespace

std::string SkinPlaceholders::FormatWithPlaceholders(std::string_view input, const Values* overrides,
                                                     bool replaceMissingWithEmpty) {
    std::string text = WithParentheses(input);
    if (text.find("$(") == text.npos) return text;
    Values given;
    if (overrides) given = *overrides;
    if (TellsView(text))
        for (auto& placeholder : view)
            given[placeholder.token] = placeholder.value ? WriteFixed(placeholder.value(), 1) : "";

    size_t inserted = 0;
    auto replace = [&](const Pattern& pattern, bool dropMissing, const LookUp& lookUp) {
        text = pattern.ReplaceAll(text, [&](const Pattern::Match& match) {
            const std::string* value = lookUp(match[0], match[1]);
            if (!value) return dropMissing ? std::string() : match[0];
            inserted += value->size();
            return inserted > mostInserted ? std::string() : ProjectTranslation::GetTranslation(*value);
        });
    };

    // Each pass also reads what the ones before it have put in. What one doesn't know, the next may.
    static const Pattern variable(R"(\$\(\*(\w+)\))"), token(R"(\$\((\w+)\))");
    replace(variable, false, [&](auto&, auto& name) { return given.Find("$(*" + Lower(name) + ")"); });
    std::string value;
    replace(variable, replaceMissingWithEmpty, [&](auto&, auto& name) {
        value = SkinVariables::GetValue(name);
        return SkinVariables::HasVariable(name) ? &value : nullptr;
    });
    replace(token, false, [&](auto& whole, auto&) { return given.Find(whole); });
    replace(token, replaceMissingWithEmpty, [](auto& whole, auto&) { return Known().Find(whole); });
    if (inserted > mostInserted) Log::Error("[SkinPlaceholders] A text with its values would become too long");
    return text;
}

bool SkinPlaceholders::HasDynamicPlaceholders(std::string_view text) { return TellsView(WithParentheses(text)); }

void SkinPlaceholders::SetPlaceholder(std::string_view name, std::string value) {
    std::string* known = Known().Find(name);
    if (!known) {
        Known()[name] = std::move(value);
    } else if (*known != value) {
        *known = std::move(value);
        SkinEvents::InvokeEvent("placeholder", name);
    }
}

void SkinPlaceholders::SetNodePlaceholders(const std::string& nodeId) {
    for (auto* token : {"$(node)", "$(un)", "$(unode)"}) SetPlaceholder(token, nodeId);
    SetPlaceholder("$(back)", NodeState::previousTourNode);
    if (!nodeOrder.empty()) {
        auto place = std::ranges::find(nodeOrder, nodeId);
        bool first = place == nodeOrder.begin() || place == nodeOrder.end();
        bool last = place == nodeOrder.end() || place + 1 == nodeOrder.end();
        SetPlaceholder("$(prev)", first ? nodeOrder.back() : *(place - 1));
        SetPlaceholder("$(next)", last ? nodeOrder.front() : *(place + 1));
    }

    auto node = TourState::open.panoDict.find(nodeId);
    const Record values = node == TourState::open.panoDict.end() ? Record() : node->second;
    for (auto [letter, name] : userData) {
        SetPlaceholder(fmt::format("$(up{})", letter), TourState::open.tourDict[fmt::format("masternode_{}", name)]);
        SetPlaceholder(fmt::format("$(u{})", letter), values[fmt::format("userdata_{}", name)]);
    }
    SetPlaceholder("$(lat)", values["userdata_latitude"]);
    SetPlaceholder("$(lng)", values["userdata_longitude"]);
    SetPlaceholder("$(ucnode)", values["userdata_customnodeid"]);
    SetNodeVariables(values);
}

void SkinPlaceholders::Reset() {
    Known() = FirstValues();
    nodeOrder.clear();
}

} // namespace lumora
