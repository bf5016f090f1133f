#include "state/skin/SkinVariables.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "state/skin/BuiltInVariables.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/Navigator.h"

#include <algorithm>
#include <set>
#include <unordered_map>

namespace lumora {

namespace {

constexpr size_t mostVariables = 20'000, longestName = 500;

void LeaveTour(std::string_view wanted) {
    if (!CustomVariable::ReadBoolean(wanted) || StateManager::IsMenu()) return;
    auto& app = Customization::Get().appController;
    if (!app.overrideExitCommandActions) Navigator::Get().ShowMenu(true);
    app.HandleExitCommand();
}

/// All maps use names in lower case.
struct Store {
    template <class T> using Map = std::unordered_map<std::string, T>;
    Map<CustomVariable> variables;
    /// The variables as the tour and the program have set them. What the user does changes only those above.
    Map<CustomVariable> given;
    Map<std::function<std::string()>> live;
    Map<std::function<void(std::string_view)>> actions{{"lumo_cmd_exit", LeaveTour}};
    /// The names of the built-in variables, and of those among them that the skin has declared itself.
    std::set<std::string> builtIn, replaced, setByTimers;

    Store() {
        for (auto& variable : BuiltInVariables()) {
            builtIn.insert(variable.name);
            if (variable.live) live[variable.name] = variable.live;
        }
        Fill();
    }
    void Fill() {
        variables.clear();
        replaced.clear();
        setByTimers.clear();
        for (auto& first : BuiltInVariables()) {
            variables[first.name] = CustomVariable::Make(first.name, first.type, first.initialValue);
            variables[first.name].readOnly = first.readOnly;
        }
        given = variables;
    }
    const std::function<std::string()>* Live(std::string_view name) const {
        auto found = live.find(Lower(name));
        return found == live.end() || replaced.contains(found->first) ? nullptr : &found->second;
    }
    CustomVariable* Find(std::string_view name) {
        auto found = variables.find(Lower(name));
        return found == variables.end() ? nullptr : &found->second;
    }
};

Store& TheStore() {
    static Store store;
    return store;
}

/// Points from scripts and skin are kept apart from those of the questions, since the quiz may count its points anew.
void ChangeScore(VariableOperation operation, std::string_view operand) {
    float base = SkinVariables::GetNumber("lumo_quiz_basescore");
    std::string change(operand);
    if (operation == VariableOperation::Set)
        change = WriteNumber(static_cast<float>(ReadNumber(Unseal(operand)).value_or(0)) - base);
    SkinVariables::SetVariableValue("lumo_quiz_deltascore", operation, change, true);
    float sum = base + SkinVariables::GetNumber("lumo_quiz_deltascore");
    TheStore().Find("score")->Apply(VariableOperation::Set, WriteNumber(sum));
}

bool MovesScore(const CustomVariable& variable, VariableOperation operation) {
    bool moves = operation == VariableOperation::Set || operation == VariableOperation::Add ||
                 operation == VariableOperation::Sub;
    return moves && variable.type == VariableType::Number && EqualsIgnoringCase(variable.name, "score");
}

/// Whether a guide's click is about to give the guide's own name to a user who is led.
bool IsOthersName(std::string_view variable) {
    return EqualsIgnoringCase(variable, "username") && GuidedSession::Get().Status().obeying;
}

/// Whether the tour does the present action by itself, as a place's start script or a timer of the skin, and doesn't do
/// it again for the next user.
bool IsForNextUser() {
    return GuidedSession::Unsent::Now() == GuidedSession::Reach::ByTour &&
           SkinVariables::ByTimer::Now() != SkinVariables::ByTimer::Kind::Endless;
}

void Apply(CustomVariable& variable, VariableOperation operation, const std::string& value) {
    variable.Apply(operation, value);
    if (!IsForNextUser() || HasSeal(value)) return;
    if (SkinVariables::ByTimer::Now() == SkinVariables::ByTimer::Kind::Once)
        TheStore().setByTimers.insert(Lower(variable.name));
    auto [place, isNew] = TheStore().given.try_emplace(Lower(variable.name));
    CustomVariable& given = place->second;
    if (isNew) // a saved quiz has brought the variable back before the tour makes it
        given = CustomVariable::Make(variable.name, variable.type, value);
    // What this user has added is left out, and so is what he has switched: the tour may only have switched it back.
    else if (operation != VariableOperation::Not || given.textValue != variable.textValue)
        given.Apply(operation, value);
}

void TellChange(const std::string& name) {
    SkinEvents::InvokeEvent("variable", name);
    if (SkinLoadState::skinParsed) SkinEvents::InvokeEvent("variablechanged", name);
}

} // namespace

std::string SkinVariables::GetValue(std::string_view name) {
    auto* live = TheStore().Live(name);
    return live ? Unseal((*live)()) : GetText(name);
}

std::string SkinVariables::GetSealedValue(std::string_view name) {
    if (auto* live = TheStore().Live(name)) return (*live)();
    auto* variable = GetVariable(name);
    return variable ? variable->SealedValue() : std::string();
}

bool SkinVariables::IsLive(std::string_view name) { return TheStore().Live(name) != nullptr; }

float SkinVariables::GetNumber(std::string_view name, float fallback) {
    auto* variable = GetVariable(name);
    return variable ? variable->numberValue : fallback;
}

std::string SkinVariables::GetText(std::string_view name, std::string_view fallback) {
    auto* variable = GetVariable(name);
    return variable ? variable->textValue : std::string(fallback);
}

bool SkinVariables::GetBool(std::string_view name, bool fallback) {
    auto* variable = GetVariable(name);
    return variable ? variable->booleanValue : fallback;
}

const CustomVariable* SkinVariables::GetVariable(std::string_view name) { return TheStore().Find(name); }

const CustomVariable* SkinVariables::GetGiven(std::string_view name) {
    auto found = TheStore().given.find(Lower(name));
    return found == TheStore().given.end() ? nullptr : &found->second;
}

const std::set<std::string>& SkinVariables::SetByTimers() { return TheStore().setByTimers; }

std::vector<std::string> SkinVariables::AllVariables() {
    std::vector<std::string> names;
    for (auto& [key, variable] : TheStore().variables) names.push_back(variable.name);
    std::ranges::sort(names);
    return names;
}

bool SkinVariables::SetVariableValue(std::string_view name, VariableOperation operation, std::string_view operand,
                                     bool forceOverwrite, bool allowCreate) {
    if (IsOthersName(name)) return false;
    CustomVariable* variable = TheStore().Find(name);
    if (!variable && allowCreate)
        return forceOverwrite ? CreateVariable(name, "text", operand) : CreateForUser(name, "text", operand);
    if (!variable) {
        Log::Error("[SkinVariables SetVariableValue] Variable not found: {}", name);
        return false;
    }
    if (variable->readOnly && !forceOverwrite) {
        Log::Error("[SkinVariables SetVariableValue] Variable is read only: {}", name);
        return false;
    }

    std::string value = SkinPlaceholders::FormatSealed(operand);
    std::string old = variable->SealedValue(), changed = variable->name;
    if (MovesScore(*variable, operation))
        ChangeScore(operation, value);
    else
        Apply(*variable, operation, value);

    // A listener may have opened another tour, so the variable is looked up again.
    variable = TheStore().Find(name);
    if (variable && forceOverwrite) TheStore().given[Lower(name)] = *variable;
    auto& actions = TheStore().actions;
    if (auto action = actions.find(Lower(name)); action != actions.end() && variable)
        std::function(action->second)(variable->type == VariableType::Text ? value : variable->textValue);
    else if (EqualsIgnoringCase(name, "lumo_cmd_keypressed"))
        SkinEvents::InvokeEvent("variable", changed);
    else if (variable && variable->SealedValue() != old)
        TellChange(changed);
    return true;
}

bool SkinVariables::CreateVariable(std::string_view name, std::string_view type, std::string_view value) {
    if (IsOthersName(name)) return false;
    if (name.empty() || type.empty() || HasVariable(name)) {
        Log::Error("[SkinVariables CreateVariable] {}: {}",
                   name.empty() || type.empty() ? "A variable needs a name and a type" : "There is one already", name);
        return false;
    }
    if (name.size() > longestName || TheStore().variables.size() >= mostVariables) {
        Log::Error("[SkinVariables CreateVariable] Too many variables, or too long a name: {:.40}", name);
        return false;
    }
    return SetVariable(
        CustomVariable::Make(name, CustomVariable::ParseType(type), SkinPlaceholders::FormatSealed(value)));
}

bool SkinVariables::CreateForUser(std::string_view name, std::string_view type, std::string_view value) {
    const bool isGiven = IsForNextUser() && !HasSeal(SkinPlaceholders::FormatSealed(value));
    if (!CreateVariable(name, type, value)) return false;
    if (!isGiven) TheStore().given.erase(Lower(name));
    return true;
}

bool SkinVariables::SetVariable(CustomVariable variable) {
    std::string key = Lower(variable.name);
    if (TheStore().builtIn.contains(key)) {
        if (!SkinMayDeclare(key)) return false;
        TheStore().replaced.insert(key);
    }
    TheStore().given[key] = variable;
    TheStore().variables[key] = std::move(variable);
    SkinEvents::InvokeEvent("variable", key);
    return true;
}

void SkinVariables::Remove(std::string_view name) {
    std::string key = Lower(name);
    if (TheStore().builtIn.contains(key) || !TheStore().variables.erase(key)) return;
    TheStore().given.erase(key);
    SkinEvents::InvokeEvent("variable", key);
}

void SkinVariables::Restart(std::string_view name) {
    auto given = TheStore().given.find(Lower(name));
    if (given == TheStore().given.end()) return Remove(name);
    CustomVariable first = given->second;
    std::string last = std::exchange(TheStore().variables[given->first], first).SealedValue();
    if (first.SealedValue() != last) TellChange(first.name);
}

void SkinVariables::SetLive(std::string_view name, std::function<std::string()> value) {
    if (value)
        TheStore().live[Lower(name)] = std::move(value);
    else
        TheStore().live.erase(Lower(name));
}

void SkinVariables::OnWritten(std::string_view name, std::function<void(std::string_view)> action) {
    if (action)
        TheStore().actions[Lower(name)] = std::move(action);
    else
        TheStore().actions.erase(Lower(name));
}

void SkinVariables::Reset() { TheStore().Fill(); }

} // namespace lumora
