#include "skin/logic/SkinScriptTarget.h"

#include "scripts/VRScript.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/ElementTexts.h"
#include "skin/pointers/SkinPointerCoordinator.h"
#include "skin/reading/SkinCreator.h"

#include <fmt/format.h>

namespace lumora {

void SkinScriptTarget::Add(SkinElement& element) {
    Object& object = element.GetObject();
    object.GetOrAdd<SkinScriptTarget>();
    if (!element.elementControl) element.elementControl = object.Get<ElementControl>();
    if (element.elementControl) return;
    const ElementHotspot* hotspot = element.skin_type == "hotspot" ? element.hotspot.get() : nullptr;
    element.elementControl = hotspot
                                 ? VRScript::SetElementId(object, hotspot->id, "Hotspot", hotspot->skinid, "hotspot")
                                 : VRScript::SetElementId(object, {}, {}, element.skin_id, element.skin_type);
}

bool SkinScriptTarget::SetVisible(bool visible) {
    Get<SkinElement>()->SetVisible(visible);
    // An area's shape is no part of its element, and is switched beside it.
    return Get<SkinElement>()->elementControl->elementType != "Polygon";
}

bool SkinScriptTarget::Click() {
    SkinPointerCoordinator::SyntheticClick(*Get<SkinElement>(), -1, true);
    return true;
}

bool SkinScriptTarget::SetTitle(std::string_view) {
    SkinCreator::ReportMistake(fmt::format("\"setTitle\" changes no title of \"{}\", which the skin draws",
                                           Get<SkinElement>()->elementControl->Name()));
    return true;
}

std::optional<std::string> SkinScriptTarget::Format(std::string_view text) const {
    return FormatSealed(text, *Get<SkinElement>());
}

} // namespace lumora
