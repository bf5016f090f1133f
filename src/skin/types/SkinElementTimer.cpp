#include "skin/types/SkinElementTimer.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/scene/Pace.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/logic/SkinElementLogic.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinVariables.h"

namespace lumora {

void SkinElementTimer::InitElement() {
    const ElementProperties& properties = Element().elementDict;
    timeout = properties.GetDictFloat("timeout");
    toggles = properties.GetDictString("timerrepeat") == "toggle";
    const std::string& type = properties.GetDictString("timertype");
    auto runByItself = [this](bool atOnce) {
        GuidedSession::Unsent byTour(GuidedSession::Reach::ByTour);
        RunTimer(atOnce);
    };
    if (type == "init")
        runByItself(false);
    else if (type == "loaded")
        SkinEvents::RegisterElementEvent(Element(), "imagesloaded", "generic", [runByItself] { runByItself(true); });
    else if (type != "manual")
        SkinCreator::ReportMistake(
            fmt::format("The timer \"{}\" is of no known type: \"{:.60}\"", Element().skin_id, type));
}

bool SkinElementTimer::SetValue(const std::string& seconds, const std::string&) {
    auto number = ReadNumber(seconds);
    if (!number || !std::isfinite(*number)) {
        Log::Warning("[SkinElementTimer SetValue] Failed to parse timeout value: '{}' for: {}", seconds,
                     Element().skin_id);
        return true;
    }
    timeout = float(*number * 1000);
    // A timer that its own actions start again must let the frame end first.
    RunTimer(!switching);
    return true;
}

void SkinElementTimer::RunTimer(bool atOnce) {
    if (timeout <= 0 && (toggles || switching))
        SkinCreator::ReportMistake(
            fmt::format("The timer \"{}\" repeats without a time. It switches once a frame.", Element().skin_id));
    running.Stop();
    reach = GuidedSession::Unsent::Now();
    int start = ++starts;
    RoutineHandle run = SkinGlobals::Build().StartRoutine(Run(atOnce));
    if (start == starts) running = run;
}

Routine SkinElementTimer::Run(bool atOnce) {
    const int start = starts;
    if (!atOnce) {
        // The timer's actions may name any element of the skin, so all must be built.
        co_await NextFrame();
        co_await Until([] { return !SkinLoadState::skinLoading; });
    }
    for (bool active = true; start == starts; active = !active) {
        Switch(active);
        if (start != starts || (!active && !toggles)) break;
        co_await WaitOut();
        // A walk through the tour that a visitor has begun goes on by itself.
        if (toggles && reach == GuidedSession::Reach::Everywhere) reach = GuidedSession::Reach::ByTour;
    }
}

Routine SkinElementTimer::WaitOut() {
    if (toggles && timeout <= 0) co_await NextFrame();
    for (double waited = 0; waited < timeout; waited += Time::Delta() * 1000) {
        Pace::Expect((timeout - waited) / 1000);
        co_await AnyFrame();
    }
}

void SkinElementTimer::Switch(bool active) {
    GuidedSession::Unsent unsent(reach);
    SkinElement& element = Element();
    // Only these run on every device: others wait for a place, a mark or an action.
    bool runsEverywhere =
        starts == 1 && !element.parentHotspot && element.elementDict.GetDictString("timertype") == "init";
    using Kind = SkinVariables::ByTimer::Kind;
    SkinVariables::ByTimer byTimer(toggles ? Kind::Endless : runsEverywhere ? Kind::Once : Kind::None);
    element.active = active;
    for (SkinElement* below : GetObject().GetAllBelow<SkinElement>(true)) MarkLogicDirty(*below);
    switching = true;
    if (element.elementActions) element.elementActions->HandleActions(active ? "activate" : "deactivate");
    switching = false;
}

} // namespace lumora
