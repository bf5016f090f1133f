#include "skin/logic/SkinActions.h"

#include "foundation/storage/LogOnce.h"
#include "skin/reading/SkinCreator.h"

#include <fmt/format.h>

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

void DoNothing(SkinElement&, const ElementAction& action) {
    LogOnce(fmt::format("[SkinActions] The action \"{}\" does nothing in this player", action.type));
}

} // namespace

const SkinActions::Table& SkinActions::ActionMethods() {
    static const Table methods = [] {
        Table all;
        for (auto family : {ElementActions, TourActions, MediaActions, SceneActions}) all.merge(family());
        for (auto type : idleActions) all[type] = DoNothing;
        return all;
    }();
    return methods;
}

void SkinActions::Run(SkinElement& element, const ElementAction& action) {
    auto method = ActionMethods().find(action.type);
    if (method != ActionMethods().end())
        method->second(element, action);
    else
        SkinCreator::ReportMistake(fmt::format("The action \"{:.60}\" is not known", action.type));
}

} // namespace lumora
