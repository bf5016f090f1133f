#include "skin/elements/SkinCanvasHolder.h"

#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "hotspots/marks/FacingCanvas.h"
#include "scripts/ElementControl.h"
#include "scripts/LUMOCommands.h"
#include "scripts/VRScript.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/ElementLookup.h"
#include "skin/elements/PanelsInReach.h"
#include "skin/elements/SkinElement.h"
#include "skin/elements/SkinSortingOrder.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/NodeState.h"
#include "ui/canvases/FollowWithInterval.h"
#include "ui/look/DrawingOrder.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

/// The length of a skin's pixel for each metre of distance: 1024 of them span 70 degrees.
constexpr float globalCanvasScale = 0.0014f;
constexpr float defaultCanvasDistance = 2;

bool ModifierOwnsRotation(const SkinElement& root) {
    return root.xmlNode.find_child([](const pugi::xml_node& child) {
        std::string_view type = child.child_value("type");
        return child.name() == std::string_view("modifier") && (type == "movex" || type == "movey");
    });
}

float HotspotCanvasDistance(const SkinElement& root) {
    float own = root.hotspot ? root.hotspot->distance : 0;
    float distance = own > 0 ? own : preferences.hotspotDistance.Get();
    return std::max(std::min(distance, 0.9f * Customization::Get().appSettings.panoImageDistance), 0.1f);
}

std::vector<Ref<SkinElement>> ElementsOfCommand(ElementControl* caller, const std::string& target) {
    std::vector<Ref<SkinElement>> elements;
    if (target != "_self")
        for (ElementControl* control : VRScript::GetElements(target, caller, false))
            if (auto* element = control->Get<SkinElement>()) elements.emplace_back(element);
    return elements.empty() ? GetSkinElementsById(caller ? caller->Get<SkinElement>() : nullptr, target) : elements;
}

} // namespace

SkinCanvasHolder& SkinCanvasHolder::Create(const pugi::xml_node& element, const std::string& name, Object& parent) {
    Object& object = Object::Create(SkinCreator::ObjectName(name, parent), parent);
    auto& holder = object.Add<SkinCanvasHolder>();
    holder.cssVRStyles = CssVRStyles(element.child_value("cssstyles"));
    holder.canvasDistance = holder.cssVRStyles.distance;
    holder.canvasGroup = object.Add<CanvasGroup>();
    holder.canvasGroup->alpha = 0;
    object.Add<FollowWithInterval>();
    return holder;
}

SkinCanvasHolder& SkinCanvasHolder::CreateRoot(const pugi::xml_node& element) {
    SkinCanvasHolder& holder =
        Create(element, std::string("Holder-") + element.child_value("id"), *SkinGlobals::WorldCanvasHolder);
    if (holder.canvasDistance == 0) holder.canvasDistance = defaultCanvasDistance;
    holder.canvas = Canvas::CreateOnScreen("Canvas", 0, &holder.GetObject()).Get<Canvas>();
    DrawingOrder::Put(*holder.canvas, DrawingOrder::Skin);
    holder.canvas->SetEnabled(false);
    holder.UpdateCanvas();
    Display::OnResized().Add(holder, [&holder](glm::ivec2) { holder.UpdateCanvas(); });
    return holder;
}

SkinCanvasHolder& SkinCanvasHolder::CreateHotspot(const pugi::xml_node& look, std::string_view id) {
    SkinCanvasHolder& holder = Create(look, fmt::format("Holder-{}", id), *SkinGlobals::HotspotHolder);
    holder.canvasType = CanvasType::Hotspot;
    holder.canvas = FacingCanvas::Create("Canvas", holder.GetObject()).Get<Canvas>();
    holder.canvas->SetEnabled(false);
    return holder;
}

void SkinCanvasHolder::Init() {
    rootElement = Content().GetBelow<SkinElement>(true);
    if (!rootElement) return;
    bool isHotspot = canvasType == CanvasType::Hotspot;
    if (isHotspot && canvasDistance == 0) canvasDistance = HotspotCanvasDistance(*rootElement);
    originalCanvasDistance = canvasDistance;
    if (!cssVRStyles.showInMagnifier) Content().SetLayer(Layer::NotMagnified, true);

    // A skin made for screens names no mode. In a headset, things that stay at the edge of the view could never be
    // looked at.
    auto mode = [](const std::string& name, FollowWithInterval::FollowMode unsaid) {
        return name.empty() ? unsaid : FollowWithInterval::ModeNamed(name);
    };
    auto& follow = *Get<FollowWithInterval>();
    follow.Init(
        rootElement->GetObject(),
        {.panFollowMode = mode(cssVRStyles.panMode, FollowWithInterval::FollowMode::OnShow),
         .tiltFollowMode = mode(cssVRStyles.tiltMode, FollowWithInterval::FollowMode::World),
         .panOffset = cssVRStyles.pan,
         .tiltOffset = cssVRStyles.tilt,
         .freezeWhenHovered = cssVRStyles.freezeWhenHovered,
         .allowRotation = !isHotspot && cssVRStyles.canvasMode != "screen" && !ModifierOwnsRotation(*rootElement),
         .lockToCameraPosition = isHotspot,
         .turnsWithRig = cssVRStyles.panMode.empty()});
    ranksStale |= !isHotspot;
    UpdateCanvas();
    if (!isHotspot) PanelsInReach::AddTo(Content());
}

void SkinCanvasHolder::RankRoots() {
    std::vector<SkinCanvasHolder*> holders;
    for (Object* child : SkinGlobals::WorldCanvasHolder->Children())
        if (auto* holder = child->Get<SkinCanvasHolder>(); holder && holder->rootElement) holders.push_back(holder);
    std::ranges::stable_sort(holders, {},
                             [](SkinCanvasHolder* holder) { return holder->rootElement->advanced.zindex; });
    for (int rank = 0; SkinCanvasHolder * holder : holders) holder->rank = rank++;
}

void SkinCanvasHolder::UpdateCanvas() {
    vrActive = XRManager::vrActive;
    if (canvasType == CanvasType::Hotspot) {
        canvas->Get<FacingCanvas>()->scale =
            Customization::Get().appSkinSettings.hotspotCanvasScaleFactor * SkinGlobals::EffectiveSkinScale();
        return Content().SetLocalPosition({0, 0, canvasDistance});
    }
    bool inWorld = vrActive && (cssVRStyles.canvasMode == "dynamic" || cssVRStyles.canvasMode == "world");
    Get<FollowWithInterval>()->SetEnabled(inWorld);
    if (inWorld) {
        StandInWorld();
    } else {
        GetObject().SetLocalRotation(Euler(0, 0, 0));
        GetObject().SetLocalScale(1);
        if (auto* clip = Content().Get<Clip>()) clip->SetEnabled(false);
        auto& authored = cssVRStyles.canvasScaleReference;
        canvas->SetKind(Canvas::Kind::Screen);
        canvas->SetReference(authored ? *authored / SkinGlobals::EffectiveSkinScale()
                                      : SkinGlobals::GetSkinScreenReference(),
                             vrActive ? 0.5f : cssVRStyles.canvasScaleWeight);
        size = viewport = glm::vec2(Display::Size()) / canvas->UnitScale();
    }
    if (rootElement) rootElement->RecalculateCSSLayout(viewport.x, viewport.y);
}

void SkinCanvasHolder::StandInWorld() {
    canvas->SetKind(Canvas::Kind::World);
    size = viewport = cssVRStyles.canvasScaleReference.value_or(SkinGlobals::RootCanvas);
    if (cssVRStyles.toolTip && rootElement) {
        rootElement->RecalculateCSSLayout(viewport.x, viewport.y);
        size = rootElement->Size();
    }
    canvas->Get<Rectangle>()->Pin({0.5f, 0.5f}, {0, 0}, size).SetDepth(canvasDistance);
    // What has left the screen would stand beside the canvas here.
    bool isFlat = std::ranges::none_of(Content().GetAllBelow<SkinElement>(true), [](SkinElement* element) {
        return element->advanced.css_vr_styles.distance > 0;
    });
    Content().GetOrAdd<Clip>().SetEnabled(isFlat && !cssVRStyles.toolTip);
    const glm::vec3& angles = cssVRStyles.rotation;
    Content().SetLocalRotation(Euler(angles.x, angles.z, angles.y));
    Content().SetLocalScale(globalCanvasScale * canvasDistance *
                            Customization::Get().appSkinSettings.worldCanvasScaleFactor);
}

void SkinCanvasHolder::UpdateCanvasDistance(float newDistance) {
    canvasDistance = newDistance > 0 ? newDistance : originalCanvasDistance;
    UpdateCanvas();
}

void SkinCanvasHolder::ApplyDescendantZDepth() {
    for (SkinElement* element : Content().GetAllBelow<SkinElement>())
        if (element->advanced.css_vr_styles.distance > 0 || element->GetObject().LocalScale() != glm::vec3(1))
            element->ApplyZDepth(GetObject().Position());
}

void SkinCanvasHolder::Sort() {
    if (canvasType == CanvasType::Hotspot) return SortMark();
    if (std::exchange(ranksStale, false)) RankRoots();
    canvas->order = SkinSortingOrder::CanvasOrder(canvasDistance, rank);
    // In a headset a backdrop is behind all other elements, however near it is.
    bool isBackdrop = rootElement->rectangle.backgroundenabled && rootElement->Size() == viewport;
    if (isBackdrop && canvas->GetKind() == Canvas::Kind::World) canvas->order = -20000;
    // Further back than the orders of any skin reach.
    if (constexpr int behindFader = -40'000'000; seenThroughFader) canvas->order += behindFader;
}

void SkinCanvasHolder::SortMark() {
    using namespace DrawingOrder;
    Place place = rootElement->mouseOver ? HoveredSkinMark : Mark + SkinSortingOrder::CanvasOrder(canvasDistance, 0);
    bool asks = Quiz::Get().IsQuestionElement(rootElement->GetObject());
    if (asks && !std::exchange(asksQuestion, asks)) BringToFront(*canvas);
    if (asks) return;
    std::exchange(asksQuestion, false) ? PutBack(*canvas, place) : Put(*canvas, place);
}

void SkinCanvasHolder::Update() {
    if (!rootElement) return;
    if (vrActive != XRManager::vrActive) UpdateCanvas();
    bool made = canvasType != CanvasType::Hotspot || !makingHotspots;
    bool shown = made && (!faderBlocked || seenThroughFader) && !hiddenForQuestion && SkinLoadState::skinLoaded &&
                 !SkinLoadState::skinLoading && !SplashController::splashRunning && !StateManager::IsMenu();
    if (canvas->Enabled() != shown) canvas->SetEnabled(shown); // a hidden one would cost time in each frame, too
    canvasGroup->alpha = shown ? 1 : 0;
    canvasGroup->blocksRays = shown && !faderBlocked;
    canvasGroup->interactable = canvasGroup->blocksRays && !NodeState::nodesLoading;
    if (shown) Sort();
}

void AddSkinDistanceCommand() {
    LUMOCommands::Takes takes{.opened = 2, .least = 1, .most = 2, .number = LUMOCommands::Takes::last};
    LUMOCommands::Add("setdistance", takes, [](ElementControl* caller, const LUMOCommands::Parameters& parameters) {
        if (parameters.empty()) return Log::Warning("[LUMOCommands SetDistance] No parameters supplied");
        bool named = parameters.size() > 1;
        std::string text = LUMOCommands::CleanParam(parameters[named]);
        float distance = float(ReadNumber(text).value_or(-1));
        if (!(distance >= 0 && distance < 1e4f))
            return Log::Warning("[LUMOCommands SetDistance] Invalid distance: '{}'", text);
        for (auto& element : ElementsOfCommand(caller, named ? LUMOCommands::CleanParam(parameters[0]) : "_self")) {
            SkinCanvasHolder* holder = element->rootCanvasHolder.Get();
            CssVRStyles& styles = element->advanced.css_vr_styles;
            styles.distance = distance > 0 ? distance : styles.originalDistance;
            if (holder && holder->rootElement == element)
                holder->UpdateCanvasDistance(distance);
            else
                SkinSortingOrder::RefreshElementDistance(*element);
        }
    });
}

} // namespace lumora
