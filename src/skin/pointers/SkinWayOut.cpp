#include "skin/pointers/SkinWayOut.h"

#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/pointers/SkinPointerCatcher.h"

#include <ranges>

namespace lumora {

namespace {

bool IsCloseButton(const SkinElement& element) {
    return ContainsIgnoringCase(element.skin_id, "close") && element.elementActions->HasActions("click");
}

/// Whether the element's own logic shows and hides it by this variable.
bool IsShownBy(const SkinElement& element, std::string_view variable) {
    return std::ranges::any_of(element.xmlNode.children("logicblock"), [&](const pugi::xml_node& block) {
        std::string_view property = block.child_value("logicproperty");
        return (property == "visible" || property == "alpha") &&
               std::ranges::any_of(block.select_nodes(".//variablename"), [&](const pugi::xpath_node& name) {
                   return EqualsIgnoringCase(name.node().child_value(), variable);
               });
    });
}

/// Whether the element is the background of a pop-up: it fills the screen, and a click on it closes the pop-up.
bool IsCurtain(const SkinElement& element) {
    if (glm::any(glm::lessThan(element.OuterSize(), 0.9f * SkinGlobals::GetSkinScreenReference()))) return false;
    return std::ranges::any_of(element.xmlNode.children("action"), [&](const pugi::xml_node& action) {
        if (std::string_view(action.child_value("source")) != "click") return false;
        std::string_view type = action.child_value("type"), target = action.child_value("actiontarget");
        return type == "hide" ? target == element.skin_id || target == "$self" || target == "_self"
                              : type == "setvariablevalue" && IsShownBy(element, target);
    });
}

/// Whether a pointer at the middle of the element would press it.
bool IsWithinReach(const SkinElement& element, glm::vec2 middle) {
    auto hits = Pointers::Get().AllAt(middle);
    const Object* met = hits.empty() ? nullptr : hits.front().object.Get();
    return met && (met == &element.GetObject() || met->IsBelow(element.GetObject()));
}

} // namespace

bool PressCloseInSkin() {
    auto elements = SkinGlobals::SkinElements();
    for (auto& element : elements | std::views::reverse) {
        auto* catcher = element->Get<SkinPointerCatcher>();
        if (!catcher || catcher->pressedByEscape || !element->elementActions || !element->GetObject().ActiveInScene())
            continue;
        bool curtain = IsCurtain(*element);
        if (!curtain && !IsCloseButton(*element)) continue;
        auto middle = Pointers::Get().MiddleOf(element->GetObject());
        if (!middle || (!curtain && !IsWithinReach(*element, *middle))) continue;
        catcher->pressedByEscape = true;
        catcher->HandleClick(PointerId::Keys, *middle);
        return true;
    }
    return false;
}

} // namespace lumora
