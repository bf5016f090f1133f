#include "skin/logic/HotspotVariables.h"

#include "engine/base/Texts.h"
#include "foundation/values/Misspelt.h"
#include "skin/elements/SkinElement.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinVariables.h"

#include <set>

namespace lumora {

namespace {

struct QuestionVariable {
    const char* name;
    VariableType type = VariableType::Text;
    const char* initialValue = "";
};
constexpr QuestionVariable questionVariables[] = {
    {"lumo_q_active", VariableType::Boolean},
    {"lumo_q_question"},
    {"lumo_q_title"},
    {"lumo_q_intro"},
    {"lumo_q_type"},
    {"lumo_q_points", VariableType::Number},
    {"lumo_q_answered", VariableType::Boolean},
    {"lumo_q_input"},
    {"lumo_q_status_text"},
    {"lumo_q_hasanswer", VariableType::Boolean},
    {"lumo_q_answers_locatecount", VariableType::Number},
    {"lumo_q_answers_selected"},
    {"lumo_q_hasbuttons", VariableType::Boolean},
    {"lumo_q_result_visible", VariableType::Boolean},
    {"lumo_q_result_text"},
    {"lumo_q_result_correct", VariableType::Boolean},
    {"lumo_q_result_incomplete", VariableType::Boolean},
    {"lumo_q_result_points", VariableType::Number},
    {"lumo_q_attempts", VariableType::Number},
    {"lumo_q_maxattempts", VariableType::Number},
    {"lumo_q_attemptsremaining", VariableType::Number, "-1"},
    {"lumo_q_maxattempts_reached", VariableType::Boolean},
    {"lumo_q_review_mode", VariableType::Boolean},
    {"lumo_q_correct_answer"},
    {"lumo_q_timeelapsed", VariableType::Number},
    {"lumo_q_attemptsuntilcorrect", VariableType::Number},
};

/// Variables by their names in lower case.
struct HotspotStore {
    std::map<std::string, VariableType, std::less<>> hotspotVariableDefs;
    ElementHotspot::Variables defaults;
    struct OfHotspot {
        std::shared_ptr<ElementHotspot::Variables> now;
        ElementHotspot::Variables given;
    };
    /// The variables of each hotspot, by node and hotspot.
    std::map<std::pair<std::string, std::string>, OfHotspot> hotspotVariableStore;
    std::map<std::string, std::string> meantNames;

    HotspotStore() {
        for (auto& variable : questionVariables) hotspotVariableDefs[variable.name] = variable.type;
    }
};
HotspotStore hotspotStore;

const CustomVariable* VariableIn(const ElementHotspot::Variables& variables, const std::string& key) {
    auto found = variables.find(key);
    return found == variables.end() ? nullptr : &found->second;
}

CustomVariable NewHotspotVariable(std::string_view name, std::optional<VariableType> type) {
    if (auto* first = VariableIn(hotspotStore.defaults, Lower(name)); first && !type) return *first;
    if (!type) type = HotspotVariables::DeclaredType(name);
    if (auto* global = SkinVariables::GetVariable(name); global && !type) type = global->type;
    return {.name = std::string(name), .type = type.value_or(VariableType::Text)};
}

} // namespace

void HotspotVariables::Declare(std::string_view name, VariableType type) {
    hotspotStore.hotspotVariableDefs[Lower(name)] = type;
}

void HotspotVariables::Declare(const CustomVariable& variable) {
    Declare(variable.name, variable.type);
    hotspotStore.defaults[Lower(variable.name)] = variable;
}

std::optional<VariableType> HotspotVariables::DeclaredType(std::string_view name) {
    auto found = hotspotStore.hotspotVariableDefs.find(Lower(name));
    return found == hotspotStore.hotspotVariableDefs.end() ? std::nullopt : std::optional(found->second);
}

std::string HotspotVariables::MeantBy(std::string_view name) {
    if (DeclaredType(name) || SkinVariables::HasVariable(name)) return {};
    // Each clone of an element asks again.
    auto [known, isNew] = hotspotStore.meantNames.try_emplace(Lower(name));
    if (!isNew) return known->second;
    std::vector<std::string> declared = SkinVariables::AllVariables();
    for (auto& [own, type] : hotspotStore.hotspotVariableDefs) declared.push_back(own);
    return known->second = NameMeantBy(name, {declared.begin(), declared.end()});
}

std::shared_ptr<ElementHotspot::Variables> HotspotVariables::Of(const std::string& nodeId, const std::string& hotspotId,
                                                                ElementHotspot::Variables given) {
    auto& variables = hotspotStore.hotspotVariableStore[{nodeId, hotspotId}];
    if (!variables.now) variables = {std::make_shared<ElementHotspot::Variables>(given), given};
    return variables.now;
}

void HotspotVariables::InitHotspotQuizVariables(SkinElement& hotspot) {
    if (!hotspot.hotspot) return;
    for (auto& [name, type, initialValue] : questionVariables)
        hotspot.hotspot->variables->try_emplace(name, CustomVariable::Make(name, type, initialValue));
}

const CustomVariable* HotspotVariables::Find(const SkinElement& element, std::string_view name) {
    if (!element.parentHotspot || !element.parentHotspot->hotspot) return nullptr;
    std::string key = Lower(name);
    auto* own = VariableIn(*element.parentHotspot->hotspot->variables, key);
    return own ? own : VariableIn(hotspotStore.defaults, key);
}

void HotspotVariables::SetHotspotVariable(SkinElement& hotspot, std::string_view name, std::string_view value,
                                          std::optional<VariableType> typeHint, VariableOperation operation) {
    if (!hotspot.hotspot) return;
    auto [place, isNew] = hotspot.hotspot->variables->try_emplace(Lower(name));
    if (isNew) place->second = NewHotspotVariable(name, typeHint);
    if (place->second.Apply(operation, value) || isNew) SkinEvents::InvokeEvent("variable", name);
}

void HotspotVariables::SetFor(const SkinElement& element, std::string_view name, std::string_view value,
                              VariableOperation operation) {
    if (element.parentHotspot && (DeclaredType(name) || Find(element, name)))
        SetHotspotVariable(*element.parentHotspot, name, value, {}, operation);
    else
        SkinVariables::SetVariableValue(name, operation, value, false, true);
}

void HotspotVariables::Restart() {
    std::set<std::string> changed;
    for (auto& [hotspot, variables] : hotspotStore.hotspotVariableStore) {
        ElementHotspot::Variables before = std::exchange(*variables.now, variables.given);
        bool asks = before.contains("lumo_q_active");
        for (auto& [name, variable] : before) {
            if (asks && name.starts_with("lumo_q_")) variables.now->insert_or_assign(name, variable);
            auto* now = VariableIn(*variables.now, name);
            if (!now || now->SealedValue() != variable.SealedValue()) changed.insert(name);
        }
    }
    // The skin reacts to each, and may open another tour.
    for (auto& name : changed) SkinEvents::InvokeEvent("variable", name);
}

void HotspotVariables::Reset() { hotspotStore = {}; }

} // namespace lumora
