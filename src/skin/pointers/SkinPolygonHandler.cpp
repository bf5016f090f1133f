#include "skin/pointers/SkinPolygonHandler.h"

#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"
#include "hotspots/HotspotSelector.h"
#include "hotspots/HotspotTools.h"
#include "hotspots/areas/PolygonHandler.h"
#include "scripts/VRScript.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/pointers/HotspotProxies.h"
#include "skin/pointers/SkinPointerCatcher.h"
#include "skin/pointers/SkinPointerCoordinator.h"
#include "skin/reading/SkinCreator.h"
#include "skin/types/SkinElementHotspot.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeObjects.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"
#include "xr/pointing/GazeControl.h"

#include <map>

namespace lumora {

SkinPolygonHandler* SkinPolygonHandler::Create(const Record& data, const std::string& nodeId, Object& parent) {
    auto& handler = Object::Create(SkinCreator::ObjectName(data["id"], parent), parent).Add<SkinPolygonHandler>();
    if (handler.StartPoly(data, nodeId)) return &handler;
    handler.GetObject().Destroy();
    return nullptr;
}

bool SkinPolygonHandler::StartPoly(const Record& data, const std::string& nodeId) {
    polygon = Object::Create("Visual", GetObject()).Add<PolygonHandler>();
    polygon->CreatePoly(data, nodeId);
    if (!polygon) return false;
    polygon->GetObject().SetLayer(Layer::BothEyes, true);

    // The element is beside the area and not above it, so that it gets pointer events only from here.
    element = SkinElement::Create("Element", GetObject());
    element->skin_id = data["id"];
    element->skin_type = data["type"];
    element->parentHotspot = element;
    auto& hotspot = element->GetObject().Add<SkinElementHotspot>();
    element->elementComponent = hotspot;
    hotspot.SetHotspotValues(data, nodeId);
    element->elementControl = VRScript::SetElementId(GetObject(), data["id"], "Polygon", data["id"], data["type"]);
    SkinGlobals::AddElement(*element);
    JoinHotspotProxies(*element);
    StartElementRules(*element);
    element->initialized = true;
    if (OpensByItself(data)) BecomeHotspot(data, nodeId);

    FollowPointers();
    FollowVariables();
    return true;
}

/// An element that stands for the area may show its picture or text in the skin's own way. An area leads on in any
/// case.
bool SkinPolygonHandler::OpensByItself(const Record& data) const {
    auto answersClicks = [](auto& proxy) {
        return proxy && proxy->elementActions && proxy->elementActions->HasActions("click");
    };
    return HotspotTools::IsWanted(data) &&
           (HotspotModes::node.IsOf(data) || std::ranges::none_of(element->proxyList, answersClicks));
}

void SkinPolygonHandler::BecomeHotspot(const Record& data, const std::string& nodeId) {
    opener = HotspotSelector::MakeUnseen(data, nodeId, GetObject());
    opener->elementControl = element->elementControl;
    opener->clickInSkin = [this] { SkinPointerCoordinator::SyntheticClick(*element, PointerId::Replay, true); };
    opener->Init();
    // The skin runs it.
    opener->vrScriptOnStart.clear();
    NodeObjects::Place(GetObject());
}

void SkinPolygonHandler::FollowPointers() {
    auto listen = [this](Event<>& event, auto action) {
        event.Add(*this, [this, action] { action(polygon->Cause()); });
    };
    using Cause = const PointerEvent&;
    listen(polygon->OnHoverEnter, [this](Cause cause) { OnPolygonEnter(cause.pointer, cause.source.Get()); });
    listen(polygon->OnHoverExit, [this](Cause cause) { OnPolygonExit(cause.pointer); });
    listen(polygon->OnPointerDown, [this](Cause cause) {
        if (!Quiz::Get().AsksForAreas()) Catcher().HandleDown(cause.pointer);
    });
    listen(polygon->OnPointerUp, [this](Cause cause) {
        Catcher().HandleUp(cause.pointer, Quiz::Get().AsksForAreas() ? nullptr : element.Get());
    });
    listen(polygon->OnClicked, [this](Cause cause) { OnPolygonClick(cause.pointer); });
}

void SkinPolygonHandler::FollowVariables() {
    auto follow = [this](const char* variable, std::function<void()> apply) {
        SkinEvents::RegisterElementEvent(*this, "variable", variable, std::move(apply));
    };
    auto propagate = [this] { polygon->SetPropagateEvents(SkinVariables::GetBool("lumo_polygon_propagate", true)); };
    follow("lumo_polygon_propagate", propagate);
    follow("lumo_polygon_border_width", [this] {
        polygon->outlineThickness = SkinVariables::GetNumber("lumo_polygon_border_width", 0.05f);
        polygon->UpdateColors();
    });
    for (const char* variable : {"lumo_show_polygons", "lumo_polygon_mode_vr", "lumo_polygon_mode_nonvr"})
        follow(variable, [this] { UpdateVisibilityState(); });
    follow("lumo_quiz_question_active", [this] {
        if (element && Catcher().IsHovered()) ShowTitle(true);
        if (std::exchange(changedMeanwhile, false)) UpdateVisibilityState();
    });
    if (auto* manager = XRManager::Instance())
        manager->xrActiveStateChange.Add(*this, [this](bool) { UpdateVisibilityState(); });
    propagate();
    UpdateVisibilityState();
}

void SkinPolygonHandler::UpdateVisibilityState() {
    // The question needs the area's present state, even when a headset is put on.
    if ((changedMeanwhile = Quiz::Get().AsksForAreas())) return;
    using Mode = PolygonHandler::Mode;
    float mode = SkinVariables::GetNumber(XRManager::vrActive ? "lumo_polygon_mode_vr" : "lumo_polygon_mode_nonvr", -2);
    bool given = mode > -2 && mode < int(Mode::InteractiveAll) + 1;
    if (given)
        polygon->SetMode(Mode(int(mode)), true);
    else if (modeGiven)
        polygon->ResetMode();
    modeGiven = given;
    bool hiddenByScript = Get<ElementControl>()->Hidden();
    polygon->GetObject().SetActive(!hiddenByScript && (given || SkinVariables::GetBool("lumo_show_polygons", true)));
}

Ref<SkinPolygonHandler>& SkinPolygonHandler::ActivePolygonHandler(int pointer) {
    static std::map<int, Ref<SkinPolygonHandler>> handlers;
    return handlers[pointer];
}

void SkinPolygonHandler::OnPolygonEnter(int pointer, Object* controller) {
    if (auto before = ActivePolygonHandler(pointer); before && before != this) before->OnPolygonExit(pointer);
    ActivePolygonHandler(pointer) = this;
    if (pointer == PointerId::Gaze) clickedByLook = false;
    if (!Quiz::Get().AsksForAreas()) Catcher().HandleEnter(pointer, controller);
    if (opener && Catcher().IsHovered()) opener->ShowUnderPointer(true);
    if (element) ShowTitle(true);
}

void SkinPolygonHandler::OnPolygonExit(int pointer) {
    if (ActivePolygonHandler(pointer) == this) ActivePolygonHandler(pointer) = nullptr;
    Catcher().HandleExit(pointer);
    if (!element || Catcher().IsHovered()) return;
    ShowTitle(false);
    if (opener) opener->ShowUnderPointer(false);
}

/// Shows the title at the pointer, as without a skin, unless the skin has a sign of its own for this area.
void SkinPolygonHandler::ShowTitle(bool shown) {
    if (auto before = std::exchange(titleAtPointer, nullptr)) before->SetText({});
    if (!shown || !element->proxyList.empty() || Quiz::Get().HidesPolyTitles()) return;
    titleAtPointer = ControllerHandler::activeTitle;
    if (titleAtPointer)
        titleAtPointer->SetText(opener ? opener->Title() : HotspotVR::ReadableTitle(element->hotspot->title));
}

void SkinPolygonHandler::OnPolygonClick(int pointer) {
    // A gaze is on a single area, whatever lies behind it.
    if (pointer == PointerId::Gaze && ActivePolygonHandler(pointer) != this) return;
    clickedByLook |= pointer == PointerId::Gaze;
    if (Quiz::Get().AsksForAreas())
        GuidedSession::Get().SendClick("SkinElement-Click", element->GetObject(), "SkinElement", "OnRemoteClick");
    if (!ClickAsAnswer()) Catcher().HandleClick(pointer, glm::vec2(0));
}

bool SkinPolygonHandler::ClickAsAnswer() {
    if (!Quiz::Get().AsksForAreas()) return false;
    Quiz::Get().SelectPoly(GetObject());
    return true;
}

void SkinPolygonHandler::Open() {
    if (opener && !opener->IsDestroyed()) opener->FollowClick();
}

/// A gaze that stays clicks again and again. But an answer that is clicked twice is none.
void SkinPolygonHandler::Update() {
    if (!GazeControl::gazeActive || GazeControl::gazeObject || ActivePolygonHandler(PointerId::Gaze) != this) return;
    if (clickedByLook && Quiz::Get().AsksForAreas()) return;
    GazeControl::SetGazeObject(GetObject(), {}, nullptr, [self = Ref(this)] {
        if (self) self->OnPolygonClick(PointerId::Gaze);
    });
}

SkinPointerCatcher& SkinPolygonHandler::Catcher() const { return *element->Get<SkinPointerCatcher>(); }

} // namespace lumora
