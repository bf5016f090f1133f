#include "skin/pointers/SkinWayOut.h"

#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/ElementLookup.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/logic/SkinRules.h"
#include "skin/pointers/SkinPointerCatcher.h"

#include <ranges>

namespace lumora {

namespace {

bool HearsClicks(const SkinElement* element) {
    return element && element->elementActions && element->elementActions->HasActions("click");
}

/// Whether the element's own logic shows and hides it by this variable, or by one that changes with it: skins often
/// have one that says whether any pop-up is open.
bool IsShownBy(const SkinElement& element, std::string_view variable) {
    const std::vector<std::string> changed = SkinRules::VariablesChangedBy(variable);
    auto isChanged = [&](std::string_view name) {
        return std::ranges::any_of(changed, [&](auto& one) { return EqualsIgnoringCase(name, one); });
    };
    return std::ranges::any_of(element.xmlNode.children("logicblock"), [&](const pugi::xml_node& block) {
        std::string_view property = block.child_value("logicproperty");
        return (property == "visible" || property == "alpha") &&
               std::ranges::any_of(block.select_nodes(".//variablename"),
                                   [&](const pugi::xpath_node& name) { return isChanged(name.node().child_value()); });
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

/// The part of an element that a click on the element has shown, and would hide again: the card of a mark.
const SkinElement* OpenCard(SkinElement& element) {
    for (const pugi::xml_node& action : element.xmlNode.children("action")) {
        std::string_view type = action.child_value("type");
        bool toggles = type == "togglevisible" || type == "tooglevisible";
        if (!toggles || std::string_view(action.child_value("source")) != "click") continue;
        const SkinElement* part = GetSkinElementById(element, action.child_value("actiontarget"));
        bool isOpen = part && part->GetObject().ActiveInScene() && !part->xmlNode.child("visible").text().as_bool(true);
        if (isOpen && part->GetObject().IsBelow(element.GetObject())) return part;
    }
    return nullptr;
}

/// Whether no other element lies over the middle of this one. The player's own tools may: a guide's list covers many a
/// cross.
bool IsWithinReach(const SkinElement& element, glm::vec2 middle) {
    for (const PointerHit& hit : Pointers::Get().AllAt(middle))
        if (hit.object->GetAbove<SkinElement>())
            return hit.object.Get() == &element.GetObject() || hit.object->IsBelow(element.GetObject());
    return false;
}

} // namespace

/// The cross may also be a picture in the button, which shows another one while it is selected.
bool IsCloseButton(const SkinElement& element) {
    return ContainsIgnoringCase(element.skin_id, "close") &&
           (HearsClicks(&element) || HearsClicks(element.parentElement.Get()));
}

SkinElement* FindCloseInSkin() {
    auto elements = SkinGlobals::SkinElements();
    for (auto& element : elements | std::views::reverse) {
        auto* catcher = element->Get<SkinPointerCatcher>();
        if (!catcher || catcher->pressedByEscape || !element->GetObject().ActiveInScene()) continue;
        bool curtain = IsCurtain(*element);
        const SkinElement* card = OpenCard(*element);
        if (!curtain && !card && !IsCloseButton(*element)) continue;
        const SkinElement& seen = card ? *card : *element;
        auto middle = Pointers::Get().MiddleOf(seen.GetObject());
        if (middle && (curtain || IsWithinReach(seen, *middle))) return element.Get();
    }
    return nullptr;
}

bool PressCloseInSkin() {
    SkinElement* element = FindCloseInSkin();
    if (!element) return false;
    const SkinElement* card = OpenCard(*element);
    auto& catcher = *element->Get<SkinPointerCatcher>();
    catcher.pressedByEscape = true;
    catcher.HandleClick(PointerId::Keys, *Pointers::Get().MiddleOf((card ? card : element)->GetObject()));
    // A mark stays when its card has closed, and may open it again.
    if (card && !card->GetObject().ActiveInScene()) catcher.pressedByEscape = false;
    return true;
}

} // namespace lumora
