#include "tour/FirstView.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/Tween.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StateManager.h"
#include "foundation/values/ViewAngles.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/areas/PolygonMesh.h"
#include "hotspots/marks/HotspotMark.h"
#include "hotspots/opened/DescriptionHandler.h"
#include "media/overlays/MediaOverlay.h"
#include "panorama/MenuMark.h"
#include "skin/ScreenRoom.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "tour/TourManager.h"
#include "ui/canvases/CanvasManager.h"
#include "ui/canvases/ScreenCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/headset/ClickAdvice.h"
#include "ui/look/ButtonTip.h"
#include "ui/look/Look.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

#include <cmath>

namespace lumora {

namespace {

constexpr float hintSpacing = 36, adviceMark = 32, adviceIcon = 24;
/// In seconds: how long a place's name stays, how long the hint waits before it shows, and how long it stays at most.
constexpr double placeStays = 4, hintWaits = 1.5, hintStays = 20;
/// After turning by this many degrees, the viewer has understood how it works.
constexpr float understoodTurn = 30;

/// A plate as large as its contents. It is invisible at first, and pointers go through it.
CanvasGroup& MakeSign(LineLayout& line, glm::vec4 padding) {
    constexpr float border = 1;
    line.padding = padding + border;
    Look::AddSmallPlate(*line.Get<Rectangle>());
    auto& fit = line.GetObject().Add<FitContent>();
    fit.width = fit.height = true;
    auto& group = line.GetObject().Add<CanvasGroup>();
    group.alpha = 0;
    group.blocksRays = false;
    return group;
}

/// The viewer's own turning, without the turns that places give the rig.
float OwnHeading() { return GetCameraPan() + (NodeObjects::rig ? EulerAngles(NodeObjects::rig->Rotation()).y : 0); }

/// An empty name takes no room, a long one no more than half of the screen.
void SetName(Label& label, const std::string& name) {
    constexpr float widest = 600;
    label.SetText(SkinPlaceholders::TitleForReaders(name));
    label.GetObject().GetOrAdd<LayoutElement>().preferred.x = std::min(std::ceil(label.SizeFor(0).x), widest);
    label.GetObject().SetActive(!name.empty());
}

/// Adds a pair to the hint: a small mark, and what it does.
void AddMarkAdvice(const char* name, Rectangle& hint, const char* icon, bool white) {
    Rectangle& row = *Look::AddRow(name, hint).Get<Rectangle>();
    Rectangle& mark = Rectangle::Create("Mark", row, glm::vec2(adviceMark));
    Look::AddPlate(mark, adviceMark / 2, white ? Look::white : Look::ink, 2, Look::white);
    Look::AddIcon("Icon", mark, icon, adviceMark / 2, white ? Look::ink : Look::white);
    Look::AddText("Text", row, std::string("Tour/") + name, Look::text);
}

/// In a headset, where the menu is; empty where nothing opens it but the mouse and the keys.
std::string_view WayToMenu() {
    if (ControllerHandler::LacksButtons()) return "Tour/MenuAtFeet";
    if (ControllerHandler::Modality() != InputModality::Controllers || !ControllerButtons::IsButtonAllowed()) return {};
    auto* controller = ControllerHandler::PrimaryController();
    if (!controller || !controller->primary || !controller->secondary) return "Tour/MenuButton";
    return ControllerHandler::Primary() == PrimarySide::Left ? "Tour/MenuButtonY" : "Tour/MenuButtonB";
}

} // namespace

void FirstView::Build() {
    Object& object = Object::Create("FirstView");
    auto& firstView = object.Add<FirstView>();
    firstView.view = object.Add<CanvasGroup>();
    firstView.view->alpha = 0;
    Rectangle& signs = PanelCanvas::Create("Signs", 0, &object);
    DrawingOrder::Put(*signs.Get<Canvas>(), DrawingOrder::Signs);
    firstView.signs = signs.Get<PanelCanvas>();
    firstView.signs->reference = CanvasManager::GetBrandScreenReference();
    firstView.BuildPlace(signs);
    firstView.BuildHint(signs);
    firstView.Arrange();
    firstView.BuildMenuButton(ScreenCanvas::Create("Controls", Look::ScreenOrder::Tour, &object));
    for (PanelCanvas* canvas : object.GetAllBelow<PanelCanvas>(true)) canvas->uprightWidth = uprightWidth;
}

void FirstView::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourBeforeNodeChanged.Add(*this, [this](auto&, auto&) { markOpened |= hintShown; });
    HotspotVR::onDescriptionOpened.Add(*this, [this] {
        markOpened = true;
        // In a headset the name stands in the middle of the view, where it would hide the description.
        if (inHeadset) placeGroup->FadeTo(0, 0.2f);
    });
    EventManager::onAnalytics.Add(*this, [this](auto& what, auto&) { markOpened |= what == "hotspotClick"; });
    // It may be somebody else who puts it on.
    ControllerButtons::headsetWornEvent.Add(*this, [this] { ShowHintAgain(); });
    EventManager::onResetTour.Add(*this, [this] {
        shownPlace.clear();
        if (menuButton) menuButton->Get<Rectangle>()->SetPosition({-margin, -margin});
    });
}

void FirstView::BuildPlace(Rectangle& canvas) {
    placeGroup = MakeSign(Look::AddColumn("Place", canvas, 0), {18, 10, 20, 10});
    Rectangle& plate = *placeGroup->Get<Rectangle>();
    tourName = Look::AddText("Tour", plate, {}, Look::OneLine(Look::small), Look::mist);
    placeName = Look::AddText("Name", plate, {}, Look::OneLine(Look::name));
}

void FirstView::BuildMenuButton(Rectangle& canvas) {
    auto parts = Look::AddIconButton("MenuButton", canvas, "Tour/Menu", Look::Icon::menu);
    parts.place->Pin({1, 1}, {-margin, -margin}, glm::vec2(menuButtonSize));
    StateColours colours = *parts.button->ColoursOf(*parts.plate);
    colours.normal = colours.disabled = Look::ink;
    parts.button->AddColours(*parts.plate, colours);
    parts.button->onToggle.Add(*this, [] { TourManager::The().ToggleTourDialog(); });
    menuButton = parts.place->GetObject();
    ScreenRoom::Add(*parts.place);
}

void FirstView::Advice::Build(const char* name, Rectangle& hint) {
    Rectangle& row = *Look::AddRow(name, hint).Get<Rectangle>();
    icon = Look::AddIcon("Icon", row, "", adviceIcon);
    text = Look::AddText("Text", row, {}, Look::text);
}

void FirstView::Advice::Tell(const char* sign, std::string_view words) {
    if (icon->Text() == sign && term == words) return;
    icon->SetText(sign);
    icon->GetObject().Parent()->SetActive(!words.empty());
    if (!(term = words).empty()) Look::SetWords(*text, words);
}

void FirstView::BuildHint(Rectangle& canvas) {
    hintGroup = MakeSign(Look::AddRow("Hint", canvas, hintSpacing), {24, 11, 24, 11});
    Rectangle& hint = *hintGroup->Get<Rectangle>();
    pointing.Build("Looking", hint);
    menu.Build("Menu", hint);
    AddMarkAdvice("WhiteMarks", hint, Look::Icon::nextPlace, true);
    AddMarkAdvice("DarkMarks", hint, Look::Icon::text, false);
    AddMarkAdvice("Areas", hint, Look::Icon::pointer, false);
}

/// On a screen the signs keep to its edges. In a headset they stand above and below the middle of the view. A skin has
/// its controls below, and names its places itself.
void FirstView::Arrange() {
    constexpr float degreesAside = 20;
    inHeadset = XRManager::vrActive;
    skinned = SkinLoadState::skinLoaded;
    Rectangle &place = *placeGroup->Get<Rectangle>(), &hint = *hintGroup->Get<Rectangle>();
    if (inHeadset) {
        place.Pin({0.5f, 0.5f}, {0, signs->HeightAt(degreesAside)}, place.Size());
        hint.Pin({0.5f, 0.5f}, {0, signs->HeightAt(skinned ? degreesAside : -degreesAside)}, hint.Size());
    } else {
        place.Pin({0, 1}, {margin, -margin}, place.Size());
        hint.Pin({0.5f, 0}, {0, margin}, hint.Size());
    }
}

void FirstView::TellHowToPoint() {
    ClickAdvice advice = inHeadset ? ClickAdvice::Now() : ClickAdvice{Look::Icon::drag, "Tour/DragToLook"};
    pointing.Tell(advice.icon, advice.words);
    menu.Tell(Look::Icon::menu, inHeadset && Navigator::Get().HasMenu() ? WayToMenu() : std::string_view());
}

void FirstView::FollowLoss() {
    // Controllers that only slept while the headset lay on a table are back before that.
    constexpr double wakes = 2;
    if (!inHeadset || !Headset::Get().State().worn || pointing.term != ClickAdvice::byMouse) {
        lastPointed = Time::Now();
    } else if (lastPointed && Time::Now() - *lastPointed > wakes) {
        lastPointed.reset();
        hintShown = markOpened = false;
    }
}

void FirstView::Update() {
    bool visible = StateManager::IsTour() && !StateManager::IsFaded() && !NodeState::currentNodeId.empty();
    view->alpha = visible ? 1 : 0;
    view->interactable = view->blocksRays = visible;
    if (!visible) {
        lastPan = OwnHeading();
        nextLookAtSkin = 0;
        return;
    }
    if (inHeadset != XRManager::vrActive || skinned != SkinLoadState::skinLoaded) Arrange();
    TellHowToPoint();
    FollowLoss();
    menuButton->SetActive(TourManager::TourDialogAllowed());
    // What a skin says about moving is meant for a screen.
    bool makesWay = skinned && !inHeadset;
    signs->GetObject().GetOrAdd<CanvasGroup>().alpha = makesWay || SkinLoadState::skinLoading ? 0 : 1;
    if (makesWay) return MakeWayForSkin();
    FitHint();
    // In a headset the signs stand where panels and media have their edges, and nobody sees them in the dark around a
    // film: so they are hidden there.
    bool inDark = NodeState::mediaPlayingIsolated && !NodeState::positionAway;
    bool covered = inHeadset && (inDark || ControllerHandler::panelShown || Quiz::Get().IsQuestionOpen() ||
                                 MediaOverlay::IsOneInView());
    signs->Get<Canvas>()->SetEnabled(!covered);
    if (!skinned && shownPlace != NodeState::currentNodeId) ShowPlace();
    // A guide knows how to move, and has tools at this place. While a guide locks this device, no mark answers.
    SessionStatus session = GuidedSession::Get().Status();
    if (!hintShown && !session.guide && !session.locked) {
        hintShown = true;
        explanation.Stop();
        explanation = StartRoutine(ShowHint());
    }
    FollowTurning();
}

void FirstView::ShowPlace() {
    shownPlace = NodeState::currentNodeId;
    PlaceHint();
    placeLeaves.Stop();
    placeGroup->FadeTo(0, 0);
    const std::string& name = TourState::NodeValues(shownPlace)["userdata_title"];
    if (name.empty()) return;
    SetName(*tourName, TourState::open.tourDict["tour_title"]);
    SetName(*placeName, name);
    if (!inHeadset) FitNames();
    signs->Recentre();
    placeGroup->FadeTo(1, 0.2f);
    placeLeaves = After(placeStays, [this] { placeGroup->FadeTo(0, 0.5f); });
}

/// The names stand beside the menu's button and the score of a quiz or, where they are too long for that, below them.
void FirstView::FitNames() {
    constexpr float buttonAndScore = 300, gap = 8;
    glm::vec4 padding = placeGroup->Get<LineLayout>()->padding;
    float room = signs->Get<Rectangle>()->Size().x - 2 * margin - padding.x - padding.z;
    bool isBelow = false;
    for (Label* label : {&*tourName, &*placeName}) {
        float& width = label->Get<LayoutElement>()->preferred.x;
        isBelow |= label->GetObject().Active() && width > room - buttonAndScore;
        width = std::min(width, room);
    }
    placeGroup->Get<Rectangle>()->SetPosition({margin, -margin - (isBelow ? menuButtonSize + gap : 0)});
}

/// The hint explains only those marks that this place has, or else its areas and the marks with pictures of their own.
void FirstView::TellOfMarks() {
    bool white = false, dark = false, areas = false;
    for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>()) {
        if (MenuMark::Is(*hotspot)) continue;
        if (auto* mark = hotspot->GetObject().GetBelow<HotspotMark>())
            (mark->WearsPicture() ? areas : mark->LeadsOn() ? white : dark) = true;
        areas |= hotspot->hotspotType == HotspotType::Poly && hotspot->AnswersClicks();
    }
    hintGroup->GetObject().Child("Areas")->SetActive(areas && !white && !dark);
    hintGroup->GetObject().Child("WhiteMarks")->SetActive(white);
    hintGroup->GetObject().Child("DarkMarks")->SetActive(dark);
}

Routine FirstView::ShowHint() {
    co_await Seconds(hintWaits);
    // While a panel hides the signs, nobody would see it.
    co_await Until([this] { return signs->Get<Canvas>()->Enabled(); });
    PlaceHint();
    turned = 0;
    lastPan = OwnHeading();
    markOpened = false;
    hintGroup->FadeTo(1, 0.2f);
    co_await Until(
        [this] {
            bool understood = markOpened && (turned >= understoodTurn || HintIsInTheWay());
            return understood || GuidedSession::Get().Status().locked;
        },
        hintStays);
    hintGroup->FadeTo(0, 0.5f);
}

/// Finds room for the hint among the marks of this place.
void FirstView::PlaceHint() {
    TellOfMarks();
    hintGroup->Get<Rectangle>()->LayOutNow();
    hintRise = 0;
    FitHint();
    hintRise = HintRise();
}

float FirstView::HintRise() const {
    constexpr float markRoom = 36, highest = 240;
    const Rectangle& hint = *hintGroup->Get<Rectangle>();
    const Camera* camera = Camera::Main();
    if (!camera || inHeadset) return 0;
    std::vector<glm::vec2> marks, all;
    for (HotspotVR* hotspot : NodeObjects::All<HotspotVR>()) {
        auto* mark = hotspot->GetObject().GetBelow<HotspotMark>();
        // Of an area, the middle is enough: it may fill the view.
        auto* area = hotspot->AnswersClicks() ? hotspot->GetObject().GetBelow<PolygonMesh>() : nullptr;
        if (!mark && !area) continue;
        glm::vec3 seen = camera->WorldToScreen(mark ? mark->GetObject().Position() : area->Middle());
        if (seen.z <= 0) continue;
        all.emplace_back(hint.GetObject().ToLocal({seen.x, seen.y, 0}));
        if (mark) marks.push_back(all.back());
    }
    auto riseAmong = [&](std::vector<glm::vec2>& places) {
        std::ranges::sort(places, {}, &glm::vec2::y);
        float rise = 0;
        for (glm::vec2 place : places)
            if (std::abs(place.x) < hint.Size().x / 2 + markRoom && place.y > rise - markRoom &&
                place.y < rise + hint.Size().y + markRoom)
                rise = place.y + markRoom;
        return rise < highest ? rise * hint.GetObject().LocalScale().x : 0;
    };
    // Where areas leave no room, the marks at least stay free.
    float rise = riseAmong(all);
    return rise > 0 ? rise : riseAmong(marks);
}

bool FirstView::HintIsInTheWay() const {
    if (NodeState::mediaPlayingIsolated) return true;
    auto corners = hintGroup->Get<Rectangle>()->WorldCorners();
    return !inHeadset && std::ranges::any_of(std::array{0.0f, 0.5f, 1.0f}, [&](float part) {
        auto hits = Pointers::Get().AllAt(glm::mix(corners[1], corners[2], part));
        return !hits.empty() && hits.front().object->GetAbove<DescriptionHandler>();
    });
}

/// Makes the hint smaller where it is wider than the screen: on a tablet, or in a language with longer words. Where it
/// would become too small to read, its parts stand below each other.
void FirstView::FitHint() {
    // In a headset nobody can read a long line at a glance.
    constexpr float widestInHeadset = 640;
    Rectangle& hint = *hintGroup->Get<Rectangle>();
    glm::vec2 screen = signs->Get<Rectangle>()->Size();
    float room = inHeadset ? widestInHeadset : screen.x - 2 * margin, readable = inHeadset ? 1 : 0.7f;
    auto& parts = *hint.Get<LineLayout>();
    bool wasColumn = std::exchange(parts.column, false);
    parts.spacing = hintSpacing;
    parts.column = readable * parts.Measure(0).preferred > room;
    if (parts.column) parts.spacing = hintSpacing / 3;
    if (parts.column != wasColumn) {
        // In a column, all texts begin below each other.
        for (auto* advice : {&pointing, &menu})
            advice->icon->GetObject().GetOrAdd<LayoutElement>().preferred =
                glm::vec2(parts.column ? adviceMark : adviceIcon);
        hint.LayOutNow();
    }
    float width = hint.Size().x;
    hintGroup->GetObject().SetLocalScale(width > room ? room / width : 1);
    float height = margin + hintRise + ScreenEdges::taken.y * screen.y;
    if (!inHeadset && hint.Position().y != height) hint.SetPosition({0, height});
}

void FirstView::MakeWayForSkin() {
    constexpr double pause = 0.25;
    constexpr float step = 8;
    if (Time::UnscaledNow() < nextLookAtSkin) return;
    nextLookAtSkin = Time::UnscaledNow() + pause;

    Rectangle &button = *menuButton->Get<Rectangle>(), &screen = *menuButton->Parent()->Get<Rectangle>();
    // Above a button that has moved down stands what it has made room for.
    menuButton->Get<ButtonTip>()->below = button.Position().y < -margin;
    // A guide's list covers this corner, and the bar below it has another such button: so this one need not look for a
    // place.
    if (ScreenEdges::taken.x > 0) return void(button.SetPosition(glm::vec2(-margin)));
    ScreenRoom room(button);
    auto isFree = [&](glm::vec2 place) {
        glm::vec2 size(menuButtonSize);
        return room.IsFree(screen, {screen.Local().Max() + place - size, size});
    };
    // A place that is still free is kept: the button must not run away from a pointer that opens and closes the skin's
    // panels.
    glm::vec2 home(-margin), span = screen.Size() - 2 * margin - menuButtonSize;
    if (isFree(button.Position()) && glm::all(glm::lessThanEqual(home - button.Position(), span))) return;
    // Looks for the nearest free place down the right edge, along the top, or down the left edge.
    for (float way = 0; way < span.x + span.y; way += step) {
        glm::vec2 down(0, std::min(way, span.y)), around(std::min(way, span.x), std::max(0.f, way - span.x));
        for (glm::vec2 place : {home - down, home - around})
            if (isFree(place)) return void(button.SetPosition(place));
    }
}

void FirstView::FollowTurning() {
    float pan = OwnHeading();
    turned += std::abs(WrapSigned(pan - lastPan));
    lastPan = pan;
}

} // namespace lumora
