#include "session/mirroring/TourBeginning.h"

#include "engine/base/Log.h"
#include "skin/SkinGlobals.h"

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

void TourBeginning::ShowAll(const Changes& changes) const {
    for (auto& element : SkinGlobals::SkinElements()) {
        if (!element) continue; // another element's actions may have ended it
        auto changed = changes.empty() ? changes.end() : changes.find(element->GetObject().ScenePath());
        Show(*element, changed == changes.end() ? "{}" : changed->second);
    }
}

} // namespace lumora
