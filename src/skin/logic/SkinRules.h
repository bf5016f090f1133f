#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <pugixml.hpp>

namespace lumora {

/// Connects the variables, logic and actions of a skin with the player. It stands beside SkinGlobals, and resets itself
/// with that.
class SkinRules : public Component, public Singleton<SkinRules> {
public:
    void Awake() override;
    void OnDestroy() override;

    /// Call this once the script is read, and before the elements are built: reads all `<variable>` children, with
    /// their first values and their logic. Events and action sources are dropped from now on.
    static void DeclareVariables(const pugi::xml_node& skin);
    /// Raised during that, when the variables have their first values and nothing has read them yet.
    static inline Event<> onVariablesDeclared;
    /// Call this when all elements are built: events are raised again, all logic is evaluated, and "init" and
    /// "viewerinit" run.
    static void Begin();
    /// Gives the variables with logic the values that it has for them now, whatever actions have set.
    static void EvaluateVariables();
    /// Once a frame while a skin stands, after the pointers' step.
    static void Step();

    /// This variable, and those that change with it: their logic tests it, or another one of them.
    static std::vector<std::string> VariablesChangedBy(std::string_view variable);
};

} // namespace lumora
