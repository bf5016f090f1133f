/*
 * Builds trees of skin elements from XML nodes, as a stack of small steps with possible pauses
 * between them. Make creates one element at once and leaves its rules and its children or clones
 * to steps; SetUp adds steps for initialising and layout. The step added last runs first, so the
 * methods add steps in the reverse of the order wanted. Step runs one of them and confines an
 * exception to the element it belongs to. Steps hold the address of this object, which must stay
 * in place until they are done.
 */
#include "skin/reading/TreeBuild.h"

#include "engine/base/Clock.h"
#include "engine/base/DiagTimer.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/values/ColourText.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/reading/ElementTypes.h"
#include "skin/reading/SkinCreator.h"
#include "skin/reading/SkinDocument.h"
#include "skin/reading/SkinLoader.h"
#include "skin/types/SkinElementCloner.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

#include <ranges>

namespace lumora {

namespace {

// An element without a parent has depth 1. With 63 elements above it a new one is at 64 and still
// allowed; with 64 above it is refused.
bool LiesTooDeep(const SkinElement* parent) {
    int depth = 1;
    for (; parent; parent = parent->parentElement.Get()) depth++;
    return depth > TreeBuild::deepestElement;
}

std::string TypeOfNode(const pugi::xml_node& node) {
    std::string type = ChildText(node, "type");
    if (type != "text") return type;
    // The class must match as a whole word, in any case: "big InputField" makes an input field,
    // "inputfields" stays a text.
    auto isField = [](auto& name) { return EqualsIgnoringCase(Trim(name), "inputfield"); };
    return std::ranges::any_of(Split(ChildText(node, "cssclasses"), " "), isField) ? "inputfield" : type;
}

/// Some editions have a sign of their own in the place of this menu.
void MoveNodeMenu(SkinElement& element) {
    // A menu whose y isn't 0 keeps its place.
    if (element.skin_id != "NodeMenu-VR" || element.elementDict.GetDictFloat("y") != 0) return;
    const AppSkinSettings& settings = Customization::Get().appSkinSettings;
    const std::string& version = settings.nodeMenuYForVersion;
    // Without a version the move applies to every tour, else only to tours with exactly this
    // "appversion".
    if (version.empty() || version == TourState::open.tourDict["appversion"])
        element.elementDict.Set("y", fmt::to_string(settings.nodeMenuY));
}

// The parent must be linked already, since its hotspot and marker are passed down. An element that
// is itself one of these then replaces the inherited link with itself, for its descendants too.
void LinkElement(SkinElement& element, SkinElement* parent) {
    Object& object = element.GetObject();
    element.rootCanvasHolder = object.GetAbove<SkinCanvasHolder>(true);
    element.parentClone = object.GetAbove<SkinElementClone>(true);
    if (parent) {
        element.parentElement = parent;
        element.parentHotspot = parent->parentHotspot;
        element.parentMarker = parent->parentMarker;
        parent->childElements.emplace_back(element);
    }
    if (element.skin_type == "hotspot") element.parentHotspot = element;
    if (element.skin_type == "mark") element.parentMarker = element;
}

} // namespace

SkinElement* TreeBuild::Make(const pugi::xml_node& node, Object& parent, SkinElement* parentElement) {
    std::string id = ChildText(node, "id"), type = TypeOfNode(node);
    if (!node.child("id") || type.empty()) {
        SkinCreator::ReportMistake(id.empty() ? "An element without an id is left out"
                                              : fmt::format("The element \"{}\" has no type and is left out", id));
        return nullptr;
    }
    if (LiesTooDeep(parentElement)) {
        SkinCreator::ReportMistake(
            fmt::format("Elements lie more than {} deep in each other: \"{}\" is left out", deepestElement, id));
        return nullptr;
    }
    // Authors also keep templates in containers. They are shown at the tour's hotspots, and nowhere else.
    if (type == "hotspot" && parentElement) {
        SkinCreator::AddHotspotTemplate(node);
        return nullptr;
    }
    // Clones make the same node again and again, and the first node entered for an id stays.
    SkinGlobals::skinXmlElementNodes.try_emplace(id, node);

    SkinElement& element = SkinElement::Create(SkinCreator::ObjectName(id, parent), parent);
    // These fields come before the calls below, which read the id, the type and the properties.
    element.skin_id = id;
    element.skin_type = type;
    element.xmlNode = node;
    element.elementDict = ElementProperties(node);
    MoveNodeMenu(element);
    LinkElement(element, parentElement);
    element.elementComponent = AddTypeComponent(element, type);
    SkinGlobals::AddElement(element);

    // What lies in a cloner isn't made as its direct child, but anew for each clone.
    if (type == "cloner")
        First(element, [this](SkinElement& cloner) {
            cloner.Get<SkinElementCloner>()->BuildCloner();
            MakeClones(*cloner.Get<SkinElementCloner>());
        });
    else if (auto first = node.child("element"))
        MakeChild(element, first, element.Content().GetObject());
    // Added last and therefore run first: the rules are read before children or clones are made.
    First(element, [](SkinElement& made) { ReadElementRules(made, made.xmlNode); });
    return &element;
}

void TreeBuild::First(SkinElement& element, std::function<void(SkinElement&)> action) {
    steps.push_back({element, std::move(action)});
}

void TreeBuild::MakeChild(SkinElement& parent, const pugi::xml_node& node, Object& place) {
    if (!node) return;
    // The place may be destroyed before the step runs. The remaining siblings are then dropped as
    // well.
    First(parent, [this, node, place = Ref(place)](SkinElement& above) {
        if (!place) return;
        // The sibling's step is added before Make adds those of this node, and so runs after them.
        // With A containing B, and C beside A, the order is A, B, C.
        MakeChild(above, node.next_sibling("element"), *place);
        Make(node, *place, &above);
    });
}

void TreeBuild::MakeClones(SkinElementCloner& cloner) {
    // Each step makes one clone, then adds the step for the next clone below the one that fills
    // this clone. Null from CreateNextClone ends the chain.
    First(cloner.Element(), [this, &cloner](SkinElement& element) {
        Object* clone = cloner.CreateNextClone();
        if (!clone) return;
        MakeClones(cloner);
        MakeChild(element, cloner.Look(), *clone);
    });
}

void TreeBuild::SetUp(SkinElement& element) {
    // Added first, so it runs last, when the steps of the children are done and their layout is
    // finished.
    First(element, [](SkinElement& whole) { whole.FinishLayout(); });
    First(element, [this](SkinElement& parent) {
        // Setups after the loading don't count as progress.
        if (SkinLoadState::skinLoading) SkinLoadState::skinParseInitDone++;
        DIAG(Start("iet.component"));
        parent.InitElement();
        DIAG(StopSample("iet.component", "component", parent.skin_type));
        // Going backwards leaves the first child's steps on top, so children are set up in their
        // order. Those already initialised aren't set up twice.
        for (auto& child : parent.childElements | std::views::reverse)
            if (child && !child->initialized) SetUp(*child);
    });
    // An element before this one may set other tags for it.
    if (auto* cloner = element.Get<SkinElementCloner>()) MakeClones(*cloner);
}

bool TreeBuild::Step() {
    if (steps.empty()) return false;
    // Taken off the stack before it runs, because the action may add steps, which can move the
    // vector's storage.
    Work work = std::move(steps.back());
    steps.pop_back();
    // A step whose element is gone lapses, but counts as done, so the caller goes on with the
    // next.
    if (!work.element) return true;
    SkinElement& element = *work.element;
    ColourOwner owner("element", element.skin_id);
    try {
        work.action(element);
    } catch (const std::exception& error) {
        SkinCreator::ReportMistake(fmt::format("The element \"{}\" is left out: {}", element.skin_id, error.what()));
        // The parent forgets the element before it is destroyed. Steps still waiting for it then
        // find an empty reference and lapse.
        if (element.parentElement) std::erase(element.parentElement->childElements, &element);
        element.GetObject().Destroy();
    }
    return true;
}

// Ignores the time of the frame, and also runs the steps that are added on the way.
void TreeBuild::Finish() {
    while (Step()) {
    }
}

bool TreeBuild::StepWithinSlice(double sliceBegan) {
    // The rest of the time is for the last step, which may take longer, and for placing the new elements.
    constexpr double working = SkinLoader::frameBudget * 2 / 3;
    // When the time is already up, this returns true without a step, even with none left. The
    // caller then finds out in the next frame.
    while (Time::Real() - sliceBegan < working)
        if (!Step()) return false;
    return true;
}

} // namespace lumora
