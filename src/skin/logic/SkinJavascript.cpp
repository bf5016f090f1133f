#include "skin/logic/SkinJavascript.h"

#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "media/sound/AudioManager.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/ElementLookup.h"
#include "skin/elements/SkinElement.h"
#include "skin/pointers/SkinPointerCoordinator.h"
#include "skin/types/SkinElementCloner.h"
#include "state/skin/SkinVariables.h"

#include <algorithm>

namespace lumora {

namespace {

std::string ExtractElementName(std::string_view line) {
    static const Pattern searched(R"(findElements\(['"](.+?)['"]\))"), quoted(R"x((?|'([^']*)'|"([^"]*)"))x");
    auto found = searched.Find(line);
    if (!found) found = quoted.Find(line);
    return found ? (*found)[1] : "";
}

template <void (SkinElementCloner::*turn)()> void ExecuteOnCloner(SkinElement& element, std::string_view line) {
    for (auto& target : GetSkinElementsById(&element, ExtractElementName(line)))
        if (auto* cloner = target ? target->Get<SkinElementCloner>() : nullptr) (cloner->*turn)();
}

// Such skins keep lists of hotspots in variables, with blanks between their ids.

std::vector<std::string> IdsIn(std::string_view list) {
    auto ids = Split(Trim(SkinVariables::GetText(list)), " ");
    std::erase(ids, "");
    return ids;
}

void SetListVariable(std::string_view name, std::string_view value) {
    SkinVariables::SetVariableValue(name, VariableOperation::Set, value, false, true);
}

void AppendId(std::string_view list, const std::string& id) {
    SetListVariable(list, Trim(SkinVariables::GetSealedValue(list) + " " + id));
}

/// The first time that all of the required ones have been opened, the hotspot "check_id" joins those that are done.
bool PassesCheck(std::string_view required, std::string_view done, std::string_view success) {
    std::string id = SkinVariables::GetText("check_id");
    auto needed = IdsIn(required), opened = IdsIn("hotspots_opened");
    if (id.empty() || needed.empty() || std::ranges::count(IdsIn(done), id) > 0) return false;
    if (!std::ranges::all_of(needed, [&](auto& one) { return std::ranges::count(opened, one) > 0; })) return false;
    std::string sealedId = SkinVariables::GetSealedValue("check_id");
    SetListVariable(success, "true");
    AppendId(done, sealedId);
    return true;
}

void ActivateHotspots(SkinElement&, std::string_view) {
    std::string id = SkinVariables::GetText("check_id");
    if (!PassesCheck("check_activate", "hotspots_activated", "check_activate_success")) return;
    auto hotspot = SkinGlobals::PanoElementsDict.find(id);
    if (hotspot == SkinGlobals::PanoElementsDict.end() || !hotspot->second) return;
    SkinPointerCoordinator::SyntheticClick(*hotspot->second, -1, true);
    AppendId("hotspots_opened", id);
}

void ShowHotspots(SkinElement&, std::string_view) { PassesCheck("check_show", "hotspots_shown", "check_show_success"); }

struct KnownCall {
    std::string_view name;
    void (*handler)(SkinElement& element, std::string_view line);
};
constexpr KnownCall knownCalls[] = {
    {"ggGoUp", ExecuteOnCloner<&SkinElementCloner::PageNext>},
    {"ggGoDown", ExecuteOnCloner<&SkinElementCloner::PagePrevious>},
    {"ActivateHotspots", ActivateHotspots},
    {"ShowHotspots", ShowHotspots},
    {"stopAllAudioExceptBackground",
     [](SkinElement&, std::string_view) { AudioManager::StopAllAudioExceptBackground(); }},
};

} // namespace

bool SkinJavascript::Execute(SkinElement& element, std::string_view javascript) {
    bool handled = false;
    for (auto& written : Split(javascript, "\n")) {
        std::string_view line = Trim(written);
        if (line.empty() || line.starts_with("//")) continue;
        auto call = std::ranges::find_if(knownCalls, [&](auto& known) { return line.find(known.name) != line.npos; });
        if (call == std::end(knownCalls) || line.find('(') == line.npos) {
            Log::Info("[SkinJavascript Execute] Unhandled JavaScript: {:.200}", line);
            continue;
        }
        call->handler(element, line);
        handled = true;
    }
    return handled;
}

} // namespace lumora
