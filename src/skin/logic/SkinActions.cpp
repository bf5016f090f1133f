/*
 * Finds the function for an action by its type, and tells authors of actions that can't work. One
 * table, built at the first call, joins four families of actions with the types that do nothing
 * here. Check consults it while a skin's actions are added, and Run when one of them is due. Check
 * only reports and keeps no action from being added, so Run has to pass over unknown types itself.
 */
#include "skin/logic/SkinActions.h"

#include "foundation/storage/LogOnce.h"
#include "foundation/values/Misspelt.h"
#include "skin/reading/SkinCreator.h"
#include "state/tour/NodeState.h"

#include <fmt/format.h>

#include <algorithm>

namespace lumora {

namespace {

/// Only browsers need these, or the player does them by itself.
constexpr std::string_view idleActions[] = {"panleft",
                                            "panright",
                                            "tiltup",
                                            "tiltdown",
                                            "changeviewermode",
                                            "changetransition",
                                            "changeprojection",
                                            "gyro",
                                            "enterfullscreen",
                                            "exitfullscreen",
                                            "togglefullscreen",
                                            "tooglefullscreen",
                                            "entervr",
                                            "exitvr",
                                            "togglevr",
                                            "startautorotate",
                                            "stopautorotate",
                                            "toggleautorotate",
                                            "toogleautorotate",
                                            "pauseautorotate",
                                            "startanimation",
                                            "setdefaultview",
                                            "movetodefaultview",
                                            "setview",
                                            "movetoview",
                                            "setrelativeposition",
                                            "changerelativeposition",
                                            "scrollintoview",
                                            "scrollby",
                                            "setsize",
                                            "changesize",
                                            "add",
                                            "remove"};

// Being in the table makes these types known to Check, so an author isn't told of a mistake for an
// action that works in browsers. The log mentions them instead.
void DoNothing(SkinElement&, const ElementAction& action) {
    LogOnce(fmt::format("[SkinActions] The action \"{}\" does nothing in this player", action.type));
}

/// Back from a node that did not open, a hotspot that leads there by itself would fail for ever.
bool WouldFailAgain(const SkinElement& element, const ElementAction& action) {
    // Say a hotspot opens a node as soon as it is loaded. If that node fails and the player comes
    // back, the hotspot is loaded again and would open it again. Only the source "loaded" is held
    // back, so a click can still try.
    bool mayLeadOn = action.type == "gotonext" || action.type == "gotourl" || action.type == "runscript";
    return mayLeadOn && action.source == "loaded" && element.parentHotspot && NodeState::cameBack;
}

} // namespace

const SkinActions::Table& SkinActions::ActionMethods() {
    // Built once and not changed afterwards, so references to it and iterators into it stay valid.
    static const Table methods = [] {
        Table all;
        // merge keeps a key that is already there: if two families name the same type, the earlier
        // one in this list wins.
        for (auto family : {ElementActions, TourActions, MediaActions, SceneActions}) all.merge(family());
        // Overwrites, unlike merge. A type in idleActions does nothing even if a family has a
        // method for it, so whoever implements one must also take it from that list.
        for (auto type : idleActions) all[type] = DoNothing;
        return all;
    }();
    return methods;
}

void SkinActions::Check(const SkinElement& element, const ElementAction& action) {
    auto tell = [&](std::string_view what) {
        SkinCreator::ReportMistake(fmt::format("The element \"{}\" has an action {}", element.skin_id, what));
    };
    // The type must match in case as well, as the keys are compared exactly. At most 60 characters
    // of it are shown.
    if (!ActionMethods().contains(action.type)) tell(fmt::format("\"{:.60}\", which is not known", action.type));
    CheckLink(element, action);
    CheckNames(element, action);
    // Browsers know more sources than these.
    static const std::vector<std::string_view> sources{
        "click",  "doubleclick", "mousedown",    "mouseup",         "enter",       "over",
        "leave",  "mouseover",   "pressed",      "activate",        "deactivate",  "mediaended",
        "init",   "viewerinit",  "tagschanged",  "nodechanged",     "reload",      "playerstatechanged",
        "loaded", "loading",     "reloadlevels", "variablechanged", "loadedlevels"};
    if (std::ranges::count(sources, action.source)) return;
    // An unknown source is reported only if it resembles one from the list; others may be meant
    // for browsers and pass in silence.
    if (std::string_view meant = NameMeantBy(action.source, sources); !meant.empty())
        tell(fmt::format("for \"{}\", which never happens: is \"{}\" meant?", action.source, meant));
}

// Unknown types are skipped without a word, as Check has told of them when SkinElementActions
// added the action. Exceptions from the method go on to the caller, and SkinElementActions::Run
// logs them.
void SkinActions::Run(SkinElement& element, const ElementAction& action) {
    auto method = ActionMethods().find(action.type);
    if (method != ActionMethods().end() && !WouldFailAgain(element, action)) method->second(element, action);
}

} // namespace lumora
