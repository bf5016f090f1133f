#pragma once

#include "skin/logic/ElementAction.h"

#include <map>
#include <string_view>

namespace lumora {

/// Carries out all types of actions. Invalid values and missing targets are ignored.
class SkinActions {
public:
    using Method = void (*)(SkinElement& element, const ElementAction& action);
    using Table = std::map<std::string_view, Method>;
    static const Table& ActionMethods();
    /// Tells the author when the action can never run: its type or its source is not known.
    static void Check(const SkinElement& element, const ElementAction& action);
    /// Tells the author when the action leads to no node, or to a script with mistakes.
    static void CheckLink(const SkinElement& element, const ElementAction& action);
    /// Tells the author when the action sets a misspelt variable, or chooses a language that the tour doesn't have.
    static void CheckNames(const SkinElement& element, const ElementAction& action);
    /// Runs an action without testing its filter.
    static void Run(SkinElement& element, const ElementAction& action);

    /// Follows a link: to a node in braces, or to a script. Placeholders are filled in here.
    static void GotoUrl(SkinElement& element, std::string_view address, std::string_view target = {});

private:
    // The groups of actions, each in a file of its name.
    static Table ElementActions();
    static Table TourActions();
    static Table MediaActions();
    static Table SceneActions();
};

} // namespace lumora
