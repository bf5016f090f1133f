/*
 * Gathers the pointers on one element and turns them into hover, press and click for all elements
 * that hear it. Several pointers may be on it at once: the first to enter or press begins the
 * state, and the last to leave or release ends it. The lists of hearers are kept from begin to
 * end, so that the same elements are released. The On... methods check the event, and the
 * Handle... methods, which FaderView calls too, do the work.
 */
#include "skin/pointers/SkinPointerCatcher.h"

#include "foundation/ports/InteractionRule.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/pointers/SkinPointerCoordinator.h"
#include "skin/types/SkinElementText.h"
#include "ui/dialogs/HotspotMenu.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

static constexpr std::array pressSources{"click", "doubleclick", "mousedown", "mouseup", "pressed"};

SkinElement& SkinPointerCatcher::Element() const { return *Get<SkinElement>(); }

void SkinPointerCatcher::OnDisable() {
    // A pointer that rests here may send no new enter event when the element is enabled again, so
    // its next move is taken as one.
    for (const Visit& visit : std::exchange(hovering, {})) pidsToRecheck.push_back(visit.pointer);
    pressing.clear();
    pressedByEscape = false;
    pointerGone.End();
    SkinPointerCoordinator::EndPress(std::exchange(pressed, {}));
    SkinPointerCoordinator::EndHover(std::exchange(hovered, {}));
}

void SkinPointerCatcher::OnPointerEnter(PointerEvent& event) { HandleEnter(event.pointer, event.source.Get()); }

void SkinPointerCatcher::OnPointerMove(PointerEvent& event) {
    if (std::erase(pidsToRecheck, event.pointer)) OnPointerEnter(event);
}

void SkinPointerCatcher::OnPointerExit(PointerEvent& event) { HandleExit(event.pointer); }

void SkinPointerCatcher::OnPointerDown(PointerEvent& event) {
    // Only the press asks whether the group is interactable. A release gets through regardless, so
    // that no press is left hanging.
    if (CanvasGroup::On(GetObject()).interactable) HandleDown(event.pointer);
}

void SkinPointerCatcher::OnPointerUp(PointerEvent& event) {
    HandleUp(event.pointer, event.hit.object ? event.hit.object->GetAbove<SkinElement>() : nullptr);
}

void SkinPointerCatcher::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Right || !CanvasGroup::On(GetObject()).interactable) return;
    auto* text = Get<SkinElementText>();
    // A link in the text takes the click, and the element's own actions do not run.
    if (text && IsInteractionAllowed(GetObject()) && text->TryHandleLinkClick(event)) return;
    HandleClick(event.pointer, event.position);
}

// Returns the object to click for the first hearer that has an action for a press or click.
// Without one, the element counts only if it shows a hand cursor; otherwise the result is null.
Object* SkinPointerCatcher::Clickable() const {
    for (auto& element : SkinPointerCoordinator::Hearers(Element())) {
        auto acts = [&](auto* source) { return element->elementActions->HasActions(source); };
        if (!element->elementActions || std::ranges::none_of(pressSources, acts)) continue;
        // An element that stands in for hotspots is clicked at each of them.
        bool isProxy = &element->GetObject() != &GetObject() && !GetObject().IsBelow(element->GetObject());
        if (!isProxy) return &element->GetObject();
        // For a proxy this is the hotspot under the pointer, not the proxy, or this element if it
        // belongs to no hotspot.
        return Element().parentHotspot ? &Element().parentHotspot->GetObject() : &GetObject();
    }
    return Element().appearance.handcursor ? &GetObject() : nullptr;
}

void SkinPointerCatcher::HandleEnter(int pointer, Object* controller) {
    if (!ActiveAndEnabled() || !IsInteractionAllowed(GetObject())) return;
    if (auto known = std::ranges::find(hovering, pointer, &Visit::pointer); known != hovering.end()) {
        // A repeated enter may supply a controller but never removes a known one.
        if (controller) known->controller = controller;
        return;
    }
    hovering.push_back({pointer, controller});
    if (hovering.size() > 1) return;

    pointerGone = ControllerHandler::onPointerGone.Add([this](Object* gone) { DropPointersUnder(gone); });
    SkinElement& element = Element();
    // Shared proxies are switched to this hotspot before the hover begins, so that their actions
    // run for the right one.
    for (auto& proxy : element.proxyList)
        if (proxy && element.parentHotspot && proxy->parentHotspot != element.parentHotspot)
            proxy->SetHotspotContext(element.parentHotspot.Get());
    hovered = SkinPointerCoordinator::Hearers(element);
    SkinPointerCoordinator::BeginHover(std::vector(hovered));
}

void SkinPointerCatcher::HandleExit(int pointer) {
    std::erase(pidsToRecheck, pointer);
    // A pointer that had not entered changes nothing, and the hover goes on while another is still
    // here.
    if (!std::erase_if(hovering, [&](const Visit& visit) { return visit.pointer == pointer; }) || IsHovered()) return;
    pointerGone.End();
    SkinPointerCoordinator::EndHover(std::exchange(hovered, {}));
}

void SkinPointerCatcher::HandleDown(int pointer) {
    if (!ActiveAndEnabled() || !IsInteractionAllowed(GetObject())) return;
    // Only the first pointer begins the press, but "mousedown" is fired for each one.
    if (pressing.empty()) SkinPointerCoordinator::BeginPress(pressed = SkinPointerCoordinator::Hearers(Element()));
    if (std::ranges::find(pressing, pointer) == pressing.end()) pressing.push_back(pointer);
    SkinPointerCoordinator::WalkAndFire(Element(), "mousedown");
}

void SkinPointerCatcher::HandleUp(int pointer, SkinElement* upTarget) {
    // The press ends even if interaction has been forbidden since. Only "mouseup" needs permission
    // and a target.
    if (std::erase(pressing, pointer) && pressing.empty()) SkinPointerCoordinator::EndPress(std::exchange(pressed, {}));
    if (upTarget && IsInteractionAllowed(GetObject())) SkinPointerCoordinator::WalkAndFire(*upTarget, "mouseup");
}

void SkinPointerCatcher::HandleClick(int pointer, glm::vec2 position) {
    if (!IsInteractionAllowed(GetObject())) return;
    HotspotMenu::GiveWay();
    SkinPointerCoordinator::DispatchClick(Element(), pointer, position, true);
}

/// Without a controller, this drops the pointers of mouse and touch.
void SkinPointerCatcher::DropPointersUnder(const Object* controller) {
    // The loop runs over a copy, since HandleExit removes entries from the list.
    for (const Visit& visit : std::vector(hovering)) {
        const Object* own = visit.controller.Get();
        // Two nulls are equal, which is how mouse and touch match. A pointer's object below the
        // given controller matches as well.
        if (own != controller && !(own && controller && own->IsBelow(*controller))) continue;
        // Without a target the press ends but no "mouseup" is fired.
        HandleUp(visit.pointer, nullptr);
        HandleExit(visit.pointer);
    }
}

// Asks the element first and then its hotspot, each in the order in which pointers entered. The
// result is null when only mouse or touch is there.
Object* SkinPointerCatcher::GetPrimaryController(const SkinElement& element) {
    // Whatever is on something within an element has entered the element too.
    for (const SkinElement* asked : {&element, static_cast<const SkinElement*>(element.parentHotspot.Get())})
        if (auto* catcher = asked ? asked->Get<SkinPointerCatcher>() : nullptr)
            for (const Visit& visit : catcher->hovering)
                if (visit.controller) return visit.controller.Get();
    return nullptr;
}

} // namespace lumora
