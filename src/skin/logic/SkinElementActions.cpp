/*
 * Gives a skin element its actions, logic blocks and modifiers from the XML, and runs its actions
 * when their source occurs. ReadElementRules has to come before StartElementRules, which starts
 * only the parts that reading has created. Events arrive through HandleActions or through a
 * watched variable, and both ways end in Run, which does nothing until actionsInitialized is set.
 * All elements share one guard there, which ends chains of actions that cause each other.
 */
#include "skin/logic/SkinElementActions.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "skin/logic/SkinActions.h"
#include "skin/logic/SkinElementLogic.h"
#include "skin/logic/SkinElementModifier.h"
#include "skin/logic/SkinScriptTarget.h"
#include "state/skin/SkinEvents.h"

#include <algorithm>

namespace lumora {

namespace {

/// Guards against actions that cause each other without end. Actions that click, or start timers, are not seen by the
/// guard of the events.
class ActionChain {
public:
    // Each Run on the stack holds one of these, so depth is the number of nested runs. Only the
    // outermost resets the count, so that the actions of a whole chain add up across elements.
    ActionChain() {
        if (depth++ == 0) actionsRun = 0, broken = false;
    }
    ~ActionChain() { depth--; }

    /// Once the result is false, it stays so until all actions that led here have ended.
    bool Allows(const SkinElement& element, std::string_view source) const {
        // The depth stops an element that clicks itself at the 33rd nested run. The count is for
        // chains that branch: if each action causes two more, billions would run within 32 levels.
        constexpr int deepestChain = 32, longestChain = 50'000;
        if (broken) return false;
        if (depth <= deepestChain && ++actionsRun <= longestChain) return true;
        // Set before the report, so that the report is made once for a chain and whatever it may
        // cause is already refused.
        broken = true;
        SkinEvents::SuspendActions(fmt::format("Element: {}\nAction source: {}", element.skin_id, source));
        return false;
    }

private:
    // Shared by all elements and not locked, so actions must run on a single thread.
    static inline int depth = 0, actionsRun = 0;
    static inline bool broken = false;
};

} // namespace

void ReadElementRules(SkinElement& element, const pugi::xml_node& node) {
    for (auto& action : node.children("action")) SkinElementActions::Add(element, ElementAction::Read(action));
    // A block from which Read gets nothing is left out, and the others are still added.
    for (auto& logic : node.children("logicblock"))
        if (auto block = ElementLogicBlock::Read(logic, element)) SkinElementLogic::Add(element, std::move(*block));
    for (auto& modifier : node.children("modifier")) SkinElementModifier::Add(element, modifier);
}

void StartElementRules(SkinElement& element) {
    SkinScriptTarget::Add(element);
    if (element.elementLogic) element.elementLogic->InitLogic();
    if (element.elementActions) element.elementActions->InitActions();
    if (auto* modifier = element.Get<SkinElementModifier>()) modifier->InitModifier();
}

void SkinElementActions::Add(SkinElement& element, ElementAction action) {
    // Made with the first action, so elements without actions keep a null pointer, which
    // StartElementRules tests.
    if (!element.elementActions) element.elementActions = element.GetObject().Add<SkinElementActions>();
    SkinElementActions& own = *element.elementActions;
    own.element = element;
    // Some skins misspell this source.
    if (action.source == "maouseup") action.source = "mouseup";
    // Comes after the source was corrected, or Check would report the misspelling.
    SkinActions::Check(element, action);
    // Run compares variable names exactly. So a watched name is stored in the same lower case in
    // which it is registered, and any other source gets an empty one, because HandleActions passes
    // an empty name: a "click" with a leftover variable would not run.
    if (action.source == "variablechanged")
        own.WatchVariable(action.actionvariablename = Lower(action.actionvariablename));
    else
        action.actionvariablename.clear();
    // Has to follow WatchVariable, which searches this list: an action already in it would find
    // itself there, and its variable would not be registered.
    own.actions.push_back(std::move(action));
}

void SkinElementActions::WatchVariable(const std::string& name) {
    // One registration serves all actions for a variable, since Run goes through the whole list. A
    // second one would run each of them twice.
    if (name.empty() || std::ranges::count(actions, name, &ElementAction::actionvariablename) > 0) return;
    SkinEvents::RegisterElementEvent(*this, "variablechanged", name, [this, name] { Run("variablechanged", name); });
}

// Looks at the source alone: an action counts even if its filter would refuse it now.
bool SkinElementActions::HasActions(std::string_view source) const {
    return std::ranges::find(actions, source, &ElementAction::source) != actions.end();
}

void SkinElementActions::HandleActions(std::string_view source) { Run(source, {}); }

void SkinElementActions::Run(std::string_view source, std::string_view variable) {
    if (!actionsInitialized) return;
    ActionChain chain;
    // An element that its own action has destroyed, as the next node destroys a hotspot, lasts until the frame ends.
    SkinElement* acting = element.Get();
    for (size_t at = 0; acting && at < actions.size(); at++) {
        const ElementAction& action = actions[at];
        if (action.source != source || action.actionvariablename != variable) continue;
        // Leaves the whole loop, so the remaining actions of this element are dropped too.
        if (!chain.Allows(*acting, source)) return;
        // Caught for each action by itself, so that a failing one is logged and those after it
        // still run.
        try {
            // The filter is tested right before its action, not for all in advance, so it sees
            // what the earlier actions have changed.
            if (action.CheckActionFilter(*acting)) SkinActions::Run(*acting, action);
        } catch (const std::exception& error) {
            Log::Error("[SkinElementActions] {} of {} has failed: {}", action.type, acting->skin_id, error.what());
        }
    }
}

} // namespace lumora
