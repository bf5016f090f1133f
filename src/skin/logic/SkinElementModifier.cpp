#include "skin/logic/SkinElementModifier.h"

#include "foundation/values/ViewAngles.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/ActionValues.h"
#include "skin/pointers/SkinPointerCatcher.h"
#include "state/tour/NodeState.h"
#include "ui/canvases/FollowWithInterval.h"
#include "xr/pointing/ControllerHandler.h"

#include <algorithm>

namespace lumora {

namespace {

/// The angles of the ray that is on the element; else of the present pointer; else of the view.
PointerAngles PointingAt(const SkinElement& element) {
    using Handler = ControllerHandler;
    if (Object* controller = SkinPointerCatcher::GetPrimaryController(element); controller && Handler::Instance())
        if (auto ray = Handler::The().TryGetControllerRayData(*controller)) return *ray;
    if (Handler::activeController && Handler::activeLine)
        return {Handler::controllerPan, Handler::controllerTilt, Handler::controllerTargetDistance};
    float distance = element.rootCanvasHolder ? element.rootCanvasHolder->canvasDistance : 0;
    if (Handler::MouseActive()) return {Handler::mouseDirection.y, Handler::mouseDirection.x, distance};
    return {Handler::viewerPan, Handler::viewerTilt, distance};
}

/// The value of the enumeration with the same index as the word has among the names.
template <class Enum> std::optional<Enum> ModifierWord(std::string_view word, std::array<std::string_view, 4> names) {
    auto found = std::ranges::find(names, word);
    return found == names.end() ? std::nullopt : std::optional(Enum(found - names.begin()));
}

} // namespace

void SkinElementModifier::Add(SkinElement& element, const pugi::xml_node& node) {
    auto type = ModifierWord<Kind>(node.child_value("type"), {"rotate", "movex", "movey", "movez"});
    auto source = ModifierWord<Source>(node.child_value("source"), {"mousex", "mousey", "mousez", "pannorth"});
    if (!type || !source) return;
    auto& own = element.GetObject().GetOrAdd<SkinElementModifier>();
    own.element = element;
    own.modifiers.push_back(
        {*type, *source, NumberOr(node.child_value("factor"), 0), NumberOr(node.child_value("offset"), 0)});
}

void SkinElementModifier::InitModifier() {
    if (std::exchange(initialized, true)) return;
    if (auto* follower = GetObject().GetAbove<FollowWithInterval>(true))
        follower->onShown.Add(*this, [this] { UpdateModifier(); });
}

void SkinElementModifier::UpdateModifier() {
    if (!initialized || !element || !element->rootCanvasHolder) return;
    bool onScreen = element->rootCanvasHolder->GetCanvas().GetKind() != Canvas::Kind::World;
    for (auto& [type, source, factor, offset] : modifiers) {
        float value = GetSourceValue(source) * factor + offset;
        if (std::isfinite(value)) onScreen ? ApplyOnScreen(type, value) : ApplyInWorld(type, value);
    }
}

float SkinElementModifier::GetSourceValue(Source source) const {
    if (source == Source::PanNorth) return GetCameraPanNorth(NodeState::currentNorthPan);
    PointerAngles pointer = PointingAt(*element);
    return source == Source::MouseX ? pointer.pan : source == Source::MouseY ? pointer.tilt : pointer.distance;
}

void SkinElementModifier::ApplyOnScreen(Kind type, float value) const {
    if (type == Kind::Rotate) element->SetAngle(value);
    if (type == Kind::MoveX) element->SetPosition(value, element->position.y);
    if (type == Kind::MoveY) element->SetPosition(element->position.x, value);
}

void SkinElementModifier::ApplyInWorld(Kind type, float value) const {
    if (type == Kind::Rotate) return element->SetAngle(value);
    SkinCanvasHolder& holder = *element->rootCanvasHolder;
    Object& pivot = holder.GetObject();
    if (type != Kind::MoveZ) {
        glm::vec3 angles = EulerAngles(pivot.Rotation());
        (type == Kind::MoveX ? angles.y : angles.x) = value;
        pivot.SetRotation(Euler(angles));
        // The canvas moves in its place: where a screen has left it counts no more.
        const ElementPosition& own = element->position;
        element->SetPosition(type == Kind::MoveX ? own.default_x : own.x, type == Kind::MoveY ? own.default_y : own.y);
    }
    // The distance of the pointer's end depends on the element under it: the element would move away for ever.
    if (type == Kind::MoveX || (holder.rootElement && holder.rootElement->mouseOver)) return;
    // The element moves to the distance of the pointer's end, and keeps its apparent size.
    float wanted = PointingAt(*element).distance, built = holder.Content().LocalPosition().z;
    pivot.SetLocalScale((wanted > 0 ? wanted : 1) / (built > 0 ? built : 1));
}

} // namespace lumora
