// Actions for the view, maps, areas and lens flares.
#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "foundation/values/ColourText.h"
#include "hotspots/areas/PolygonHandler.h"
#include "scripts/VRScript.h"
#include "skin/elements/ElementLookup.h"
#include "skin/logic/ElementRoles.h"
#include "skin/logic/ElementTexts.h"
#include "skin/logic/SkinActions.h"
#include "skin/reading/SkinCreator.h"
#include "state/tour/NodeObjects.h"
#include "xr/turning/PinchAndZoom.h"

#include <fmt/format.h>

namespace lumora {

namespace {

/// A click makes a single step. A held button runs the action in each frame, and makes steps at fixed intervals.
template <void (PinchAndZoom::*step)()> void ZoomView(SkinElement&, const ElementAction& action) {
    constexpr double secondsBetweenSteps = 0.1;
    // Starts one interval in the past, so that a held button can step even at time 0. Each
    // instance of the template has its own, so zooming in and out don't wait for each other.
    static double lastStep = -secondsBetweenSteps;
    bool held = action.source == "pressed" || action.source == "mouseover";
    // A button held from 2.00 steps then, not at 2.05, and again at 2.11. The absolute value lets
    // steps go on when the clock starts again from a lower time.
    if (held && std::abs(Time::Now() - lastStep) < secondsBetweenSteps) return;
    // Clicks skip the test but are noted too, so a hold that follows a click waits for the
    // interval.
    lastStep = Time::Now();
    // Without a rig, or while its PinchAndZoom is missing or disabled, the action does nothing.
    auto* zoom = NodeObjects::rig ? NodeObjects::rig->GetBelow<PinchAndZoom>() : nullptr;
    if (zoom && zoom->Enabled()) (zoom->*step)();
}

// Null when no element has the id or when the one found has no MapRole, so callers have to test
// the result.
MapRole* GetTargetMap(SkinElement& element, const ElementAction& action) {
    SkinElement* target = GetSkinElementById(element, action.actiontarget);
    return target ? target->Get<MapRole>() : nullptr;
}

template <void (MapRole::*command)()> void CommandMap(SkinElement& element, const ElementAction& action) {
    if (auto* map = GetTargetMap(element, action)) (map->*command)();
}

// Like CommandMap, for methods that take a text. The value gets its placeholders filled in first.
template <void (MapRole::*command)(std::string_view)> void TellMap(SkinElement& element, const ElementAction& action) {
    if (auto* map = GetTargetMap(element, action)) (map->*command)(FormatPlaceholders(action.actionvalue, element));
}

void MapSetZoom(SkinElement& element, const ElementAction& action) {
    auto zoom = ReadNumber(action.actionvalue);
    // Tested before the map is looked up, so the author hears of a bad value even when the target
    // is no map. The message shows at most 60 characters of it.
    if (!zoom) return SkinCreator::ReportMistake(fmt::format("A map can't zoom to \"{:.60}\"", action.actionvalue));
    if (auto* map = GetTargetMap(element, action)) map->MapSetZoom(float(*zoom));
}

/// Behind "#" stands a simple regular expression.
std::vector<PolygonHandler*> FindPolygonsByPattern(std::string pattern) {
    // "#area.*" becomes "area*" and "#room.1" becomes "room?1". The ".*" has to go first:
    // replacing single dots before it would make "area?*", which wants at least one more
    // character.
    if (pattern.starts_with('#')) pattern = Replace(Replace(pattern.substr(1), ".*", "*"), ".", "?");
    std::vector<PolygonHandler*> found;
    // An empty pattern finds all polygons, which ChangePolygonMode relies on for the modes that
    // apply to all.
    for (ElementControl* element : VRScript::GetElements(pattern.empty() ? "*" : pattern, nullptr, false))
        if (element->elementType == "Polygon")
            if (auto* polygon = element->GetObject().GetBelow<PolygonHandler>(true)) found.push_back(polygon);
    return found;
}

// The modes from Disable to InteractiveAll go to all polygons. Of those that the second value
// matches, 5 shows them, 6 hides them and 7 toggles them.
void ChangePolygonMode(SkinElement&, const ElementAction& action) {
    using enum PolygonHandler::Mode;
    constexpr int showSome = 5, toggleSome = 7;
    // A value that is no integer counts as Visible.
    int mode = ReadInteger(action.actionvalue).value_or(int(Visible));
    if (mode >= int(Disable) && mode <= int(InteractiveAll))
        for (auto* polygon : FindPolygonsByPattern({})) polygon->SetMode(PolygonHandler::Mode(mode), false);
    if (mode < showSome || mode > toggleSome) return;
    for (auto* polygon : FindPolygonsByPattern(action.actionvalue2)) {
        // Each polygon toggles by its own mode, so a mixed group swaps. One in any mode other than
        // Hidden becomes Hidden.
        bool shown = mode == showSome || (mode == toggleSome && polygon->GetMode() == Hidden);
        polygon->SetMode(shown ? Visible : Hidden, true);
    }
}

void ChangePolygonColor(SkinElement&, const ElementAction& action) {
    auto colours = Split(action.actionvalue2, "/");
    // Makes sure that both parts exist, as they are read by index. "red/blue" sets background and
    // outline; "red" alone leaves the outline as it is, because the added part is empty.
    colours.resize(2);
    for (auto* polygon : FindPolygonsByPattern(action.actionvalue)) {
        if (!colours[0].empty()) polygon->backgroundColor = GetColorFromString(colours[0]);
        if (!colours[1].empty()) polygon->outlineColor = GetColorFromString(colours[1]);
        polygon->UpdateColors();
    }
}

void ChangeLensFlares(SkinElement&, const ElementAction& action) {
    constexpr std::array commands{&ElementControl::Show, &ElementControl::Hide, &ElementControl::ToggleShow};
    // 0 shows, 1 hides, and 2 or a value that is no integer toggles. A negative number becomes a
    // huge one in the cast, so the single test below catches it too.
    auto which = size_t(ReadInteger(action.actionvalue).value_or(2));
    if (which >= commands.size()) return;
    for (ElementControl* flare : VRScript::GetElementsByType("Flare", false)) (flare->*commands[which])();
}

} // namespace

SkinActions::Table SkinActions::SceneActions() {
    return {{"zoomin", ZoomView<&PinchAndZoom::ZoomIn>},
            {"zoomout", ZoomView<&PinchAndZoom::ZoomOut>},
            {"changemap", TellMap<&MapRole::ShowMap>},
            {"mapsetfilter", TellMap<&MapRole::MapSetFilter>},
            {"centernode", CommandMap<&MapRole::CenterNode>},
            {"mapzoomin", CommandMap<&MapRole::MapZoomIn>},
            {"mapzoomout", CommandMap<&MapRole::MapZoomOut>},
            {"mapzoombounds", CommandMap<&MapRole::MapZoomBounds>},
            {"mapsetzoom", MapSetZoom},
            {"changepolygonmode", ChangePolygonMode},
            {"changepolygoncolor", ChangePolygonColor},
            {"lensflares", ChangeLensFlares}};
}

} // namespace lumora
