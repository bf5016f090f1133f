#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <pugixml.hpp>

namespace lumora {

/// What joins the variables, logic and actions of a skin to the player. It stands beside SkinGlobals, and forgets a
/// skin with it.
class SkinRules : public Component, public Singleton<SkinRules> {
public:
    void Awake() override;
    void OnDestroy() override;

    /// Before the elements are built, once the script is read: all `<variable>` children, with their first values and
    /// their logic. Events and action sources are dropped from now on.
    static void DeclareVariables(const pugi::xml_node& skin);
    /// Within that: they have their first values, and nothing has looked at them yet.
    static inline Event<> onVariablesDeclared;
    /// When all elements stand: events are told again, all logic is looked at, and "init" and "viewerinit" run.
    static void Begin();
    /// Once a frame while a skin stands, after the pointers' step.
    static void Step();
};

} // namespace lumora
