#include "session/mirroring/TourBeginning.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "learning/quiz/QuizManager.h"
#include "skin/SkinGlobals.h"
#include "skin/logic/SkinElementLogic.h"
#include "skin/logic/SkinRules.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <nlohmann/json.hpp>

namespace lumora {

void TourBeginning::Note() {
    std::erase_if(firsts, [](auto& entry) { return !entry.second.element; });
    for (auto& element : SkinGlobals::SkinElements())
        if (!firsts.contains(element.Get())) firsts[element.Get()] = {element, ElementLook::Of(*element)};
}

TourBeginning::Changes TourBeginning::ChangesSince() const {
    Changes changes;
    for (auto& [key, first] : firsts)
        if (ElementLook now = first.element ? ElementLook::Of(*first.element) : first.look; now != first.look)
            changes[first.element->GetObject().ScenePath()] = WriteJson(first.look.ChangesTo(now));
    return changes;
}

void TourBeginning::NoteVariables() {
    if (std::exchange(start, TourState::currentTourStart) != TourState::currentTourStart)
        firstVariables.clear(), laterVariables.clear();
    // What a saved quiz has brought back is no beginning.
    auto given = QuizManager::The().WriteVariables(true);
    for (auto& [name, now] : QuizManager::The().WriteVariables())
        if (given[name] != now)
            for (auto& changed : SkinRules::VariablesChangedBy(name)) laterVariables.insert(Lower(changed));
    firstVariables.merge(given);
}

/// Whether the variable holds what each user answers for himself, or the user's name.
static bool IsOwn(const std::string& variable) {
    auto saves = [&](auto& question) { return EqualsIgnoringCase(question->definition.savetovariable, variable); };
    return EqualsIgnoringCase(variable, "username") || std::ranges::any_of(QuizManager::The().questions, saves);
}

std::vector<std::string> TourBeginning::ChangedVariables() const {
    std::vector<std::string> changed;
    for (auto& [name, now] : QuizManager::The().WriteVariables())
        // On other devices, a timer may have come later, or have yet to come.
        if ((HasChanged(name, now) || SkinVariables::SetByTimers().contains(Lower(name))) && !IsOwn(name))
            changed.push_back(now);
    return changed;
}

bool TourBeginning::HasChanged(const std::string& variable, const std::string& now) const {
    auto first = firstVariables.find(variable);
    return first == firstVariables.end() || first->second != now;
}

void TourBeginning::ShowFirstVariables() {
    auto& quiz = QuizManager::The();
    const auto variables = quiz.WriteVariables();
    for (auto& [name, now] : variables)
        if (SkinVariables::SetByTimers().contains(Lower(name)) && HasChanged(name, now))
            for (auto& changed : SkinRules::VariablesChangedBy(name)) laterVariables.insert(Lower(changed));
    for (auto& [name, now] : variables) {
        auto first = firstVariables.find(name);
        if (first == firstVariables.end() || first->second == now || IsOwn(name)) continue;
        // The tour's own timers may have gone on since, and they do so once.
        laterVariables.contains(Lower(name)) ? SkinVariables::Restart(name) : quiz.TakePart(first->second);
    }
    // Some follow the place and the device.
    SkinPlaceholders::SetNodePlaceholders(NodeState::currentNodeId);
    SkinRules::EvaluateVariables();
}

void TourBeginning::Show(SkinElement& element, std::string_view changes) const {
    auto json = ParseJson(changes);
    if (!json || !firsts.contains(&element)) return;
    try {
        // What does not change follows the variables, which have come before.
        ElementLook::Of(element).With(*json).ApplyTo(element);
    } catch (const Json::exception& error) {
        Log::Error("[TourBeginning] The look of {} can not be read: {}", element.GetObject().ScenePath(), error.what());
    }
}

void TourBeginning::ShowAll() const {
    for (auto& element : SkinGlobals::SkinElements()) {
        auto first = firsts.find(element.Get());
        // Another element's actions may have ended it.
        if (element && first != firsts.end() && first->second.element) first->second.look.ApplyTo(*element);
    }
}

void TourBeginning::FollowVariables() const {
    for (auto& element : SkinGlobals::SkinElements())
        if (element && element->elementLogic) element->elementLogic->Follow(laterVariables);
}

} // namespace lumora
