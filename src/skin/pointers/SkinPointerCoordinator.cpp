#include "skin/pointers/SkinPointerCoordinator.h"

#include "engine/base/Clock.h"
#include "engine/scene/MethodTable.h"
#include "foundation/ports/GuidedSession.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/logic/SkinElementLogic.h"
#include "skin/logic/SkinRules.h"
#include "skin/pointers/SkinPolygonHandler.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

std::vector<SkinPointerCoordinator::Count> SkinPointerCoordinator::currentlyHovered;
std::vector<SkinPointerCoordinator::Count> SkinPointerCoordinator::currentlyPressed;
SkinPointerCoordinator::Elements SkinPointerCoordinator::justPressed;
std::map<int, SkinPointerCoordinator::ClickRecord> SkinPointerCoordinator::lastClickByPointer;

namespace {

constexpr double doubleClickSeconds = 0.7;
constexpr float doubleClickPixels = 20;

const bool remoteClickAdded =
    MethodTable::AddRepeatable<SkinElement>("OnRemoteClick", [](SkinElement& element, std::string_view) {
        auto* area = element.GetObject().GetAbove<SkinPolygonHandler>();
        if (!area || !area->ClickAsAnswer()) SkinPointerCoordinator::SyntheticClick(element, PointerId::Replay, false);
    });

void FireSource(const Ref<SkinElement>& element, std::string_view source) {
    if (element && element->elementActions) element->elementActions->HandleActions(source);
}

bool HearsClicks(const SkinElement& element) {
    auto* actions = element.elementActions.Get();
    return actions && (actions->HasActions("click") || actions->HasActions("doubleclick"));
}

/// The logic of its children may ask for it too.
void SetPointerState(SkinElement& element, bool SkinElement::*state, bool on) {
    element.*state = on;
    if (element.elementComponent) element.elementComponent->OnPointerStateChanged();
    MarkLogicDirty(element);
    for (auto& child : element.childElements)
        if (child) MarkLogicDirty(*child);
}

} // namespace

void SkinPointerCoordinator::Tick() {
    justPressed.clear();
    // The lists are copied, since actions may hide hovered elements.
    for (const Count& count : std::vector(currentlyHovered)) FireSource(count.element, "mouseover");
    for (const Count& count : std::vector(currentlyPressed)) FireSource(count.element, "pressed");
}

void SkinPointerCoordinator::Reset() {
    currentlyHovered.clear();
    currentlyPressed.clear();
    justPressed.clear();
    lastClickByPointer.clear();
}

SkinPointerCoordinator::Elements SkinPointerCoordinator::Hearers(SkinElement& leaf) {
    Elements hearers;
    for (SkinElement* element = &leaf; element; element = element->parentElement.Get()) hearers.push_back(element);
    for (auto& proxy : leaf.proxyList)
        if (proxy && std::ranges::find(hearers, proxy) == hearers.end()) hearers.push_back(proxy);
    return hearers;
}

SkinElement& SkinPointerCoordinator::ActingOn(SkinElement& leaf) {
    const SkinElement* standIn = leaf.proxyList.empty() ? nullptr : leaf.parentHotspot.Get();
    SkinElement* acting = &leaf;
    while (acting != standIn && acting->parentElement && !HearsClicks(*acting)) acting = acting->parentElement.Get();
    return *acting;
}

SkinPointerCoordinator::Elements SkinPointerCoordinator::CountUp(std::vector<Count>& counts, const Elements& elements) {
    Elements came;
    for (auto& element : elements) {
        auto known = std::ranges::find(counts, element, &Count::element);
        if (known != counts.end()) {
            known->catchers++;
        } else {
            counts.push_back({element, 1});
            came.push_back(element);
        }
    }
    return came;
}

SkinPointerCoordinator::Elements SkinPointerCoordinator::CountDown(std::vector<Count>& counts,
                                                                   const Elements& elements) {
    std::erase_if(counts, [](const Count& count) { return !count.element; });
    Elements left;
    for (auto& element : elements) {
        auto known = std::ranges::find(counts, element, &Count::element);
        if (known == counts.end() || --known->catchers > 0) continue;
        counts.erase(known);
        left.push_back(element);
    }
    return left;
}

// The actions for an element may hide the next one, or show it again, before its own actions run.

void SkinPointerCoordinator::BeginHover(const Elements& elements) {
    for (auto& element : CountUp(currentlyHovered, elements)) {
        if (!element || element->mouseOver || !Counts(currentlyHovered, element)) continue;
        SetPointerState(*element, &SkinElement::mouseOver, true);
        FireSource(element, "enter");
        FireSource(element, "over");
    }
}

void SkinPointerCoordinator::EndHover(const Elements& elements) {
    for (auto& element : CountDown(currentlyHovered, elements)) {
        if (!element || !element->mouseOver || Counts(currentlyHovered, element)) continue;
        SetPointerState(*element, &SkinElement::mouseOver, false);
        FireSource(element, "leave");
    }
}

SkinPointerCoordinator::Elements SkinPointerCoordinator::Hovered() {
    Elements elements;
    for (const Count& count : currentlyHovered) elements.push_back(count.element);
    return elements;
}

void SkinPointerCoordinator::PassOver(SkinElement& element) {
    constexpr double moment = 0.1; // the logic has to see both
    Elements passed{element};
    BeginHover(passed);
    SkinRules::The().After(moment, [passed] { EndHover(passed); });
}

bool SkinPointerCoordinator::Counts(const std::vector<Count>& counts, const Ref<SkinElement>& element) {
    return std::ranges::find(counts, element, &Count::element) != counts.end();
}

void SkinPointerCoordinator::BeginPress(const Elements& elements) {
    for (auto& element : CountUp(currentlyPressed, elements)) {
        if (!element) continue;
        SetPointerState(*element, &SkinElement::mouseDown, true);
        justPressed.push_back(element);
    }
}

void SkinPointerCoordinator::EndPress(const Elements& elements) {
    for (auto& element : CountDown(currentlyPressed, elements)) {
        if (!element) continue;
        bool unheard = std::erase(justPressed, element) && element->GetObject().ActiveInScene();
        if (unheard) FireSource(element, "pressed");
        if (element) SetPointerState(*element, &SkinElement::mouseDown, false);
    }
}

void SkinPointerCoordinator::WalkAndFire(SkinElement& leaf, std::string_view source) {
    for (auto& element : Hearers(leaf)) FireSource(element, source);
}

void SkinPointerCoordinator::SyntheticClick(SkinElement& target, int pointer, bool sendToNetwork) {
    DispatchClick(target, pointer, glm::vec2(0), sendToNetwork);
}

void SkinPointerCoordinator::DispatchClick(SkinElement& target, int pointer, glm::vec2 position, bool sendToNetwork) {
    // Sent first, while the element is still where the other devices look for it.
    if (sendToNetwork)
        GuidedSession::Get().SendClick("SkinElement-Click", ActingOn(target).GetObject(), "SkinElement",
                                       "OnRemoteClick");
    GuidedSession::Unsent unsent(sendToNetwork);

    ClickRecord click{Time::Now(), position, target};
    ClickRecord last = std::exchange(lastClickByPointer[pointer], click);
    bool second = last.leaf == click.leaf && click.time - last.time <= doubleClickSeconds &&
                  glm::distance(last.position, position) <= doubleClickPixels;
    if (second) lastClickByPointer.erase(pointer);

    WalkAndFire(target, "click");
    if (second && click.leaf) WalkAndFire(target, "doubleclick");
    if (auto* area = target.GetObject().GetAbove<SkinPolygonHandler>(); area && !second) area->Open();
    if (GazeControl::gazeActive) GazeControl::ResetGaze();
}

} // namespace lumora
