/*
 * Turns a hotspot's values into a polygon that lights up, takes pointers and hands their events on
 * to the shapes behind it. CreatePoly builds a PolygonMesh and subscribes to its
 * MeshPointerHandler, whose events arrive at HandleEnter, HandleExit and RaiseAndPropagate.
 * Enabled areas share one roster, because the hover state of one may change how others look;
 * UpdateVisibility therefore runs over the whole roster. Events travel on through FindBehind,
 * which casts the pointer's ray again, and Propagate, which sends to what was found. The shapes
 * entered this way are remembered in hoveredBehind until they are sent their exit.
 */
#include "hotspots/areas/PolygonHandler.h"

#include "content/TellAuthor.h"
#include "engine/base/Log.h"
#include "engine/graphics/Roster.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/values/ColourText.h"
#include "foundation/values/RecordValues.h"
#include "foundation/values/ViewAngles.h"
#include "hotspots/areas/MeshPointerHandler.h"
#include "hotspots/areas/PolygonMesh.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/TourState.h"
#include "ui/dialogs/ViewMessage.h"
#include "ui/look/Look.h"

#include <algorithm>

namespace lumora {

namespace {

constexpr float propagationReach = 100;
/// On while the topmost area passes an event to all areas behind it: these must not pass it on themselves.
bool propagating = false;

Roster<PolygonHandler>& Polygons() {
    static Roster<PolygonHandler> polygons;
    return polygons;
}

/// A colour has its own opacity, unless the tour names one separately.
void ReadColour(const Record& values, const std::string& part, Colour& colour) {
    // Without a colour in the values, the colour passed in stays, so the node's style shows
    // through. The opacity is limited to 0 to 1: an alpha of 1.5 becomes 1.
    if (const std::string* text = values.Find(part + "color")) colour = GetColorFromString(*text);
    colour.a = std::clamp(GetDictFloat(values, part + "alpha", colour.a), 0.0f, 1.0f);
}

} // namespace

void PolygonHandler::OnEnable() {
    // An area enabled before CreatePoly has no mesh yet; UpdateVisibility skips it, and SetMode at
    // the end of CreatePoly catches up.
    Polygons().Join(*this);
    UpdateVisibility();
}

void PolygonHandler::OnDisable() {
    Polygons().Leave(*this);
    PropagateHoverExit();
    // The count is cleared before the update, and listeners hear of the change only if a pointer
    // was really on the area. Other InteractiveAll areas that were lit by this one go dark here.
    if (std::exchange(hoverCount, 0) == 0) return;
    UpdateVisibility();
    onHoverChanged(false);
}

void PolygonHandler::CreatePoly(const Record& values, const std::string& nodeId) {
    polygonId = values["id"];
    ColourOwner owner("area", polygonId);
    float distance = GetDictFloat(values, "distance");
    try {
        auto corners = CollectVertices(values["vertices"], values["polytype"]);
        // The corners hold tilt first, while AnglesInNode takes and returns pan first; hence the
        // crossed order.
        for (auto& [tilt, pan] : corners) std::tie(pan, tilt) = AnglesInNode(TourState::NodeValues(nodeId), pan, tilt);
        PolygonGeometry geometry(std::move(corners),
                                 distance > 0 ? distance : ViewDistances::polyHotspotTargetDistance);
        polygonMesh = PolygonMesh::Create(GetObject(), geometry);
    } catch (const std::runtime_error& error) {
        Log::Error("[PolygonHandler CreatePoly] Error creating polygonal hotspot: {}: {}", polygonId, error.what());
        TellAuthor("area", polygonId, {}, error.what());
        ViewMessage::ShowMessageAfterLoad(LanguageTools::GetTranslation("Hotspot/AreaFailed", {}, {polygonId}), 5);
        GetObject().Destroy();
        return;
    }
    // Pointers are connected first and the mode is set last: SetMode needs the mesh, stores the
    // mode as the one to return to, and switches on the colliders, which PolygonMesh::Create
    // leaves off.
    Listen(polygonMesh->GetObject().Add<MeshPointerHandler>());
    ReadStyle(values, nodeId);
    UpdateColors();
    SetMode(mode, false);
}

void PolygonHandler::ReadStyle(const Record& values, const std::string& nodeId) {
    Record style;
    bool styled = false;
    // One style property of the node or tour, or one of these keys in the hotspot's own values, is
    // enough to leave the default look. Only the style's values are gathered here; the hotspot's
    // own colours are laid over them below.
    for (std::string key : {"backgroundcolor", "backgroundalpha", "bordercolor", "borderalpha", "mode"}) {
        std::string value =
            GetHotspotProperty(&TourState::NodeValues(nodeId), TourState::open.tourDict, "polystyle_" + key);
        styled |= !value.empty() || values.Has(key);
        if (!value.empty()) style.Set(key, value);
    }
    outlineThickness = SkinVariables::GetNumber("lumo_polygon_border_width", 0.04f);
    if (!styled) {
        backgroundColor = Colour(glm::vec3(Look::sun), 0.15f);
        outlineColor = Look::sun;
        mode = Mode::Interactive;
        return;
    }
    backgroundColor = GetColorFromString(GetDictString(style, "backgroundcolor", "0xFFFFFF"));
    outlineColor = GetColorFromString(GetDictString(style, "bordercolor", "0x000000"));
    backgroundColor.a = GetDictFloat(style, "backgroundalpha");
    outlineColor.a = GetDictFloat(style, "borderalpha");
    ReadColour(values, "background", backgroundColor);
    ReadColour(values, "border", outlineColor);
    int number = GetDictInt(style, "mode", int(Mode::Visible));
    // Numbers outside -1 to 3 fall back to Visible: 3 gives InteractiveAll, 4 gives Visible.
    mode = number >= int(Mode::Disable) && number <= int(Mode::InteractiveAll) ? Mode(number) : Mode::Visible;
}

void PolygonHandler::Listen(MeshPointerHandler& pointer) {
    // Set before the subscriptions, since Cause and FindBehind read the pointer's last event from
    // it.
    pointerSource = pointer;
    pointer.onPointerEnter.Add(*this, [this] { HandleEnter(); });
    pointer.onPointerExit.Add(*this, [this] { HandleExit(); });
    pointer.onPointerDown.Add(*this, [this] { RaiseAndPropagate(OnPointerDown, &Pointers::SendDown); });
    pointer.onPointerUp.Add(*this, [this] { RaiseAndPropagate(OnPointerUp, &Pointers::SendUp); });
    pointer.onPointerClick.Add(*this, [this] { RaiseAndPropagate(OnClicked, &Pointers::SendClick); });
    // Double clicks are not passed on: the shapes behind have had both clicks, and count them themselves.
    pointer.onPointerDoubleClick.Add(*this, [this] { OnDoubleClicked(); });
}

// Look.

void PolygonHandler::SetMode(Mode newMode, bool isTemp) {
    // The shapes behind get their exit now, because UpdateVisibility is about to switch off the
    // colliders of this area.
    if (newMode == Mode::Disable) PropagateHoverExit();
    mode = newMode;
    if (!isTemp) modeOriginal = newMode;
    UpdateVisibility();
    OnModeChanged(newMode);
}

void PolygonHandler::ResetMode() {
    // After SetMode(Hidden, true) on a Visible area this returns to Visible. If the mode is
    // already the original one, OnModeChanged is not raised.
    if (mode != modeOriginal) SetMode(modeOriginal, false);
}

void PolygonHandler::UpdateColors() {
    if (polygonMesh) polygonMesh->SetColors(backgroundColor, outlineColor, outlineThickness);
}

/// Updates all areas, since an area under the pointer may light up the others.
void PolygonHandler::UpdateVisibility() {
    // Two passes are needed: whether any InteractiveAll area is hovered must be known before the
    // first one is shown or hidden. Colliders depend on the mode alone, so an area that is not
    // drawn can still be hit.
    bool globalHovered = false;
    Polygons().ForEach(
        [&](PolygonHandler& area) { globalHovered |= area.mode == Mode::InteractiveAll && area.IsHovered(); });
    Polygons().ForEach([&](PolygonHandler& area) {
        if (!area.polygonMesh) return;
        // A hidden area that is selected by keys is shown, since there is no cursor to mark it.
        bool selected = area.mode == Mode::Hidden && area.IsHovered() && area.Cause().pointer == PointerId::Keys;
        area.polygonMesh->SetVisibility(selected || area.mode == Mode::Visible ||
                                        (area.mode == Mode::Interactive && area.IsHovered()) ||
                                        (area.mode == Mode::InteractiveAll && globalHovered));
        area.polygonMesh->SetCollidersEnabled(area.mode != Mode::Disable);
    });
}

// Pointers.

void PolygonHandler::HandleEnter() {
    // Two pointers on the area count 1, 2 and back 1, 0: onHoverChanged is raised once with true
    // and once with false, OnHoverEnter and OnHoverExit twice each. Only the first pointer enters
    // the shapes behind.
    if (++hoverCount == 1) {
        UpdateVisibility();
        hoveredBehind = FindBehind();
        Propagate(hoveredBehind, &Pointers::SendEnter);
        onHoverChanged(true);
    }
    OnHoverEnter();
}

void PolygonHandler::HandleExit() {
    bool last = hoverCount == 1;
    // OnDisable may already have cleared the count; a late exit then keeps it at 0 and raises
    // OnHoverExit alone.
    hoverCount = std::max(hoverCount - 1, 0);
    OnHoverExit();
    if (!last) return;
    PropagateHoverExit();
    UpdateVisibility();
    onHoverChanged(false);
}

PointerEvent PolygonHandler::Cause() const { return pointerSource ? pointerSource->last : PointerEvent(); }

void PolygonHandler::SetPropagateEvents(bool on) {
    // Switching off during a hover releases the shapes behind at once. Switching on again during a
    // hover enters nothing until all pointers have left and one returns.
    if (!on) PropagateHoverExit();
    propagateEvents = on;
}

PolygonHandler::Behind PolygonHandler::FindBehind() const {
    Behind found;
    // While another area is passing an event on, this returns nothing, so overlapping areas can't
    // send the same event back and forth.
    if (!propagateEvents || propagating || !pointerSource) return found;
    std::array<RayHit, std::tuple_size_v<Behind>> hits;
    Camera* camera = Camera::Main();
    int count = Collider::CastAll(pointerSource->last.ray, hits, propagationReach, camera ? camera->mask : ~0u);
    bool meetsThis = false;
    for (int i = 0; i < count; i++)
        if (Object& object = hits[i].collider->GetObject(); object.IsBelow(GetObject()))
            meetsThis = true;
        else
            found[i] = object;
    // When the ray does not meet this area, the event was sent by code: then nothing lies behind.
    return meetsThis ? found : Behind();
}

void PolygonHandler::Propagate(const Behind& targets, Send send) const {
    // The former value is put back rather than false, so that a call nested in another one doesn't
    // end the outer one's protection.
    bool outer = std::exchange(propagating, true);
    const PointerEvent cause = Cause();
    for (auto& target : targets)
        if (target && Pointers::Exists())
            (Pointers::Get().*send)(*target,
                                    {.pointer = cause.pointer, .second = cause.second, .source = cause.source});
    propagating = outer;
}

void PolygonHandler::RaiseAndPropagate(const Event<>& own, Send send) {
    // Found before the click is reported: that may open another node, whose shapes must not be clicked.
    Behind targets = FindBehind();
    own();
    Propagate(targets, send);
}

// The list is emptied before sending, so HandleExit, SetMode and OnDisable can each call this and
// every shape gets a single exit for its enter.
void PolygonHandler::PropagateHoverExit() { Propagate(std::exchange(hoveredBehind, {}), &Pointers::SendExit); }

} // namespace lumora
