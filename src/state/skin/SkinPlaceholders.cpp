#include "state/skin/SkinPlaceholders.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/storage/PersonalData.h"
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

/// Values may hold placeholders again, so a few letters could grow to fill the memory.
constexpr size_t mostInserted = 4 << 20;

/// Values before the first node. Tokens that only a skin's hotspots and clones know are empty elsewhere.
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
    // These tokens have a meaning only as the target of a jump.
    {"$(fwd)", nullptr},
    {"$(bwd)", nullptr},
};

const ViewPlaceholder* OfView(std::string_view token) {
    auto found = std::ranges::find(view, token, &ViewPlaceholder::token);
    return found == std::end(view) ? nullptr : found;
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
            SkinVariables::CreateVariable(name, "text", value);
    }
}

const Pattern& VariablePattern() {
    static const Pattern pattern(R"(\$\(\*(\w+)\))");
    return pattern;
}

/// The same, or "{[score]}".
const Pattern& ReadersPattern() {
    static const Pattern pattern(R"((?|\{\[(\w+)\]\}|\$\(\*(\w+)\)))");
    return pattern;
}

/// "$(node)" or "$node".
const Pattern& TokenPattern() {
    static const Pattern pattern(R"(\$(?|\((\w+)\)|([a-zA-Z_]\w*)))");
    return pattern;
}

std::string TokenOf(const Pattern::Match& match) { return "$(" + match[1] + ")"; }

} // namespace

std::string SkinPlaceholders::FormatWithPlaceholders(std::string_view text, const Values* overrides,
                                                     bool replaceMissingWithEmpty) {
    auto given = [overrides](std::string_view token) { return overrides ? overrides->Find(token) : nullptr; };
    return Unseal(FormatSealed(text, given, replaceMissingWithEmpty));
}

std::string SkinPlaceholders::FormatSealed(std::string_view input, const Overrides& overrides,
                                           bool replaceMissingWithEmpty) {
    std::string text(input), value;
    size_t inserted = 0;
    auto replace = [&](const Pattern& pattern, bool dropMissing, auto lookUp) {
        if (text.find('$') == text.npos) return;
        text = pattern.ReplaceAll(text, [&](const Pattern::Match& match) {
            if (inserted > mostInserted) return std::string();
            const std::string* found = lookUp(match);
            if (!found) return dropMissing ? std::string() : match[0];
            inserted += found->size();
            return ProjectTranslation::GetTranslation(*found);
        });
    };

    // The passes build on each other: a pass also reads the text that the passes before it have put in, and may know
    // names that they did not.
    if (overrides) replace(VariablePattern(), false, [&](auto& match) { return overrides(Lower(match[0])); });
    replace(VariablePattern(), replaceMissingWithEmpty, [&](auto& match) {
        value = SkinVariables::GetSealedValue(match[1]);
        return SkinVariables::HasVariable(match[1]) ? &value : nullptr;
    });
    if (overrides) replace(TokenPattern(), false, [&](auto& match) { return overrides(TokenOf(match)); });
    replace(TokenPattern(), replaceMissingWithEmpty, [&](auto& match) {
        auto* ofView = OfView(TokenOf(match));
        if (ofView) value = ofView->value ? WriteFixed(ofView->value(), 1) : "";
        return ofView ? &value : Known().Find(TokenOf(match));
    });
    if (inserted > mostInserted) Log::Error("[SkinPlaceholders] A text with its values would become too long");
    return text;
}

std::string SkinPlaceholders::ForReaders(std::string_view filledIn) {
    size_t inserted = 0;
    auto fillIn = [&](const Pattern::Match& match) {
        if (inserted > mostInserted) return std::string();
        std::string value;
        if (SkinVariables::HasVariable(match[1]))
            value = SkinVariables::GetSealedValue(match[1]);
        else if (auto ofProgram = LanguageParameters::GetParameterValue(match[1]))
            value = LanguageParameters::IsPersonal(match[1]) ? PersonalData::SealForTour(*ofProgram) : Seal(*ofProgram);
        inserted += value.size();
        return value;
    };
    return Unseal(ReadersPattern().ReplaceAll(filledIn, fillIn), AsPlainLetters,
                  [](std::string_view forViewer) { return Marked(AsPlainLetters(forViewer)); });
}

std::string SkinPlaceholders::TitleForReaders(std::string_view authored) {
    return ForReaders(ProjectTranslation::GetTranslation(authored));
}

SkinPlaceholders::Names SkinPlaceholders::NamedIn(std::string_view text) {
    Names names;
    if (text.find_first_of("${") == text.npos) return names;
    for (auto& match : ReadersPattern().FindAll(text)) names.variables.push_back(match[1]);
    for (auto& match : TokenPattern().FindAll(text)) names.tokens.push_back(TokenOf(match));
    return names;
}

bool SkinPlaceholders::HasDynamicPlaceholders(std::string_view text) {
    Names names = NamedIn(text);
    return std::ranges::any_of(names.tokens, OfView) || std::ranges::any_of(names.variables, SkinVariables::IsLive);
}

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
    if (int places = int(TourState::open.eyeNodePairs.size())) {
        // The nodes for both eyes count as one place: otherwise "next" would lead only from the left one to the right
        // one.
        int here = TourState::NodeSetIndex(nodeId);
        auto nodeAt = [&](int place) { return TourState::open.eyeNodePairs[size_t(place % places)].front(); };
        SetPlaceholder("$(prev)", nodeAt(std::max(here, 0) + places - 1));
        SetPlaceholder("$(next)", nodeAt(here + 1));
    }

    const Record values = TourState::NodeValues(nodeId);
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
