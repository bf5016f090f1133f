#include "session/mirroring/TourBeginning.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "learning/quiz/QuizManager.h"
#include "skin/SkinGlobals.h"
#include "skin/logic/SkinRules.h"
#include "state/skin/SkinPlaceholders.h"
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
    if (!(tour == TourState::tour)) firstVariables.clear();
    tour = TourState::tour;
    firstVariables.merge(QuizManager::The().WriteVariables());
}

/// Whether the variable holds what each user answers for himself, or the user's name.
static bool IsOwn(const std::string& variable) {
    auto saves = [&](auto& question) { return EqualsIgnoringCase(question->definition.savetovariable, variable); };
    return EqualsIgnoringCase(variable, "username") || std::ranges::any_of(QuizManager::The().questions, saves);
}

std::vector<std::string> TourBeginning::ChangedVariables() const {
    std::vector<std::string> changed;
    for (auto& [name, now] : QuizManager::The().WriteVariables())
        if (auto first = firstVariables.find(name); first == firstVariables.end() || first->second != now)
            if (!IsOwn(name)) changed.push_back(now);
    return changed;
}

void TourBeginning::ShowFirstVariables() const {
    auto& quiz = QuizManager::The();
    for (auto& [name, now] : quiz.WriteVariables())
        if (auto first = firstVariables.find(name); first != firstVariables.end() && first->second != now)
            if (!IsOwn(name)) quiz.TakePart(first->second);
    // Some follow the place and the device.
    SkinPlaceholders::SetNodePlaceholders(NodeState::currentNodeId);
    SkinRules::EvaluateVariables();
}

void TourBeginning::Show(SkinElement& element, std::string_view changes) const {
    auto first = firsts.find(&element);
    auto json = ParseJson(changes);
    if (first == firsts.end() || !first->second.element || !json) return;
    try {
        first->second.look.With(*json).ApplyTo(element);
    } catch (const Json::exception& error) {
        Log::Error("[TourBeginning] The look of {} can not be read: {}", element.GetObject().ScenePath(), error.what());
    }
}

void TourBeginning::ShowAll() const {
    for (auto& element : SkinGlobals::SkinElements())
        if (element) Show(*element); // another element's actions may have ended it
}

} // namespace lumora
