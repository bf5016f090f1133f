#include "tour/FirstView.h"

#include "engine/scene/Tween.h"
#include "foundation/EventManager.h"
#include "foundation/LanguageTools.h"
#include "foundation/Preferences.h"
#include "foundation/ProjectTranslation.h"
#include "foundation/StateManager.h"
#include "foundation/ViewAngles.h"
#include "hotspots/HotspotVR.h"
#include "skin/state/SkinLoadState.h"
#include "tour/state/Navigator.h"
#include "tour/state/NodeState.h"
#include "tour/state/TourState.h"
#include "ui/Look.h"

#include <cmath>

namespace lumora {

namespace {

constexpr float margin = 24;
/// Seconds: the name of a place stays, the hint waits, and stays at most.
constexpr double placeStays = 4, hintWaits = 1.5, hintStays = 20;
/// Who has turned so far has understood how.
constexpr float understoodTurn = 30;

CanvasGroup& AddHiddenGroup(Rectangle& place) {
    auto& group = place.GetObject().Add<CanvasGroup>();
    group.alpha = 0;
    group.blocksRays = false;
    return group;
}

} // namespace

void FirstView::Build() {
    Rectangle& canvas = Canvas::CreateOnScreen("FirstView", Look::ScreenOrder::Tour);
    auto& firstView = canvas.GetObject().Add<FirstView>();
    firstView.view = canvas.GetObject().Add<CanvasGroup>();
    firstView.BuildPlace(canvas);
    firstView.BuildMenuButton(canvas);
    firstView.BuildHint(canvas);
}

void FirstView::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourBeforeNodeChanged.Add(*this, [this](auto&, auto&) { markOpened |= hintShown; });
    HotspotVR::onDescriptionOpened.Add(*this, [this] { markOpened = true; });
    EventManager::onAnalytics.Add(*this, [this](auto& what, auto&) { markOpened |= what == "hotspotClick"; });
    EventManager::onResetTour.Add(*this, [this] { shownPlace.clear(); });
}

void FirstView::BuildPlace(Rectangle& canvas) {
    Rectangle& plate = Rectangle::Create("Place", canvas).Pin({0, 1}, {margin, -margin}, {100, 66});
    Look::AddSmallPlate(plate).pointerTarget = false;
    placeGroup = AddHiddenGroup(plate);
    tourName = Look::AddText("Tour", plate, "", Look::small, Look::mist);
    tourName->Place().Fill(18, 36, 20, 10);
    placeName = Look::AddText("Name", plate, "", Look::name);
    placeName->Place().Fill(18, 10, 20, 30);
}

void FirstView::BuildMenuButton(Rectangle& canvas) {
    auto parts = Look::AddButton("MenuButton", canvas, "", Look::Icon::menu);
    parts.place->Pin({1, 1}, {-margin, -margin}, {48, 48});
    parts.plate->SetBorder(1, Look::edge).SetShadow(2, 8, Look::shade);
    StateColours colours = *parts.button->ColoursOf(*parts.plate);
    colours.normal = Look::ink;
    parts.button->AddColours(*parts.plate, colours);
    parts.button->onClick.Add(*this, [] { Navigator::Get().ShowTourDialog(); });
}

void FirstView::BuildHint(Rectangle& canvas) {
    struct Advice {
        const char *term, *icon;
        Colour disc, border, sign;
    };
    const Advice advice[] = {
        {"Tour/DragToLook", Look::Icon::drag, Look::none, Look::none, Look::white},
        {"Tour/WhiteMarks", Look::Icon::nextPlace, Look::white, Look::none, Look::ink},
        {"Tour/DarkMarks", Look::Icon::text, Look::ink, Look::white, Look::white},
    };
    constexpr float side = 24, between = 36, gap = 12;
    Rectangle& plate = Rectangle::Create("Hint", canvas);
    Look::AddSmallPlate(plate).pointerTarget = false;
    hintGroup = AddHiddenGroup(plate);
    float x = side;
    for (auto& [term, icon, disc, border, sign] : advice) {
        bool plain = disc.a == 0;
        float size = plain ? 24 : 32;
        Rectangle& mark = Rectangle::Create(std::string(term).substr(5) + "Sign", plate);
        mark.Pin({0, 0.5f}, {x, 0}, glm::vec2(size));
        if (!plain) Look::AddPlate(mark, size / 2, disc, border.a > 0 ? 2.5f : 0, border).pointerTarget = false;
        Look::AddIcon("Icon", mark, icon, plain ? 24 : 16, sign);
        x += size + gap;
        Label& words =
            Look::AddText(std::string(term).substr(5), plate, LanguageTools::GetTranslation(term), Look::text);
        float width = std::ceil(words.SizeFor(0).x);
        words.Place().Pin({0, 0.5f}, {x, 0}, {width, 26});
        x += width + between;
    }
    plate.Pin({0.5f, 0}, {0, margin}, {x - between + side, 56});
}

void FirstView::Update() {
    // A tour's own skin has its own signs.
    bool visible = StateManager::IsTour() && !StateManager::IsFaded() && !SkinLoadState::skinLoaded &&
                   !NodeState::currentNodeId.empty();
    view->alpha = visible ? 1 : 0;
    view->interactable = view->blocksRays = visible;
    if (!visible) return;
    if (shownPlace != NodeState::currentNodeId) ShowPlace();
    if (!hintShown) {
        hintShown = true;
        StartRoutine(ShowHint());
    }
    FollowTurning();
}

void FirstView::ShowPlace() {
    shownPlace = NodeState::currentNodeId;
    auto node = TourState::panoDict.find(shownPlace);
    std::string name = node == TourState::panoDict.end() ? "" : node->second["userdata_title"];
    if (name.empty()) return;
    tourName->SetText(ProjectTranslation::GetTranslation(TourState::tourDict["tour_title"]));
    placeName->SetText(ProjectTranslation::GetTranslation(name));
    float width = std::max(tourName->SizeFor(0).x, placeName->SizeFor(0).x);
    placeGroup->Get<Rectangle>()->SetSizeOffset({std::ceil(width) + 38, 66});
    placeGroup->FadeTo(1, 0.2f);
    placeLeaves.Stop();
    placeLeaves = After(placeStays, [this] { placeGroup->FadeTo(0, 0.5f); });
}

Routine FirstView::ShowHint() {
    co_await Seconds(hintWaits);
    turned = 0;
    lastPan = GetCameraPan();
    markOpened = false;
    hintGroup->FadeTo(1, 0.2f);
    co_await Until([this] { return turned >= understoodTurn && markOpened; }, hintStays);
    hintGroup->FadeTo(0, 0.5f);
}

void FirstView::FollowTurning() {
    float pan = GetCameraPan();
    turned += std::abs(WrapSigned(pan - lastPan));
    lastPan = pan;
}

} // namespace lumora
