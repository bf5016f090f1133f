#pragma once

#include "engine/pointers/Pointer.h"

#include <map>
#include <string_view>
#include <vector>

namespace lumora {

class SkinElement;

/// Turns what pointers do into the actions of elements. An element is hovered or pressed while any pointer is on it, on
/// something in it, or on a hotspot that it stands in for.
class SkinPointerCoordinator {
public:
    /// Once a frame, before the logic is looked at: "mouseover" and "pressed".
    static void Tick();
    /// Called when there is a new skin.
    static void Reset();

    /// A click by code, which no guide's lock refuses. Other devices repeat it when it is sent.
    static void SyntheticClick(SkinElement& target, int pointer, bool sendToNetwork);

    using Elements = std::vector<Ref<SkinElement>>;
    static Elements Hovered();
    /// Enters the element and leaves it a moment later, as a pointer on its way does.
    static void PassOver(SkinElement& element);

private:
    friend class SkinPointerCatcher;
    /// How many catchers hold an element.
    struct Count {
        Ref<SkinElement> element;
        int catchers = 0;
    };
    struct ClickRecord {
        double time = 0;
        glm::vec2 position{0};
        Ref<SkinElement> leaf;
    };

    /// The elements that react to an event on this one: itself, those around it from the inside out, then its proxies.
    static Elements Hearers(SkinElement& leaf);
    /// The element that other devices click when this one is clicked: the innermost that does something then. What lies
    /// in it may show under this pointer alone, and what is hidden there can't be clicked from here.
    static SkinElement& ActingOn(SkinElement& leaf);
    static void BeginHover(const Elements& elements);
    static void EndHover(const Elements& elements);
    static void BeginPress(const Elements& elements);
    static void EndPress(const Elements& elements);
    static void WalkAndFire(SkinElement& leaf, std::string_view source);
    static void DispatchClick(SkinElement& target, int pointer, glm::vec2 position, bool sendToNetwork);

    /// Return the elements that entered the list, and those that left it.
    static Elements CountUp(std::vector<Count>& counts, const Elements& elements);
    static Elements CountDown(std::vector<Count>& counts, const Elements& elements);
    static bool Counts(const std::vector<Count>& counts, const Ref<SkinElement>& element);

    static std::vector<Count> currentlyHovered, currentlyPressed;
    /// Pressed since the last Tick. A tap or a click by key can be over before the next one.
    static Elements justPressed;
    static std::map<int, ClickRecord> lastClickByPointer;
};

} // namespace lumora
