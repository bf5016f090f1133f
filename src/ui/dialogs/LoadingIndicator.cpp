#include "ui/dialogs/LoadingIndicator.h"

#include "engine/base/Clock.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"

#include <algorithm>
#include <cmath>

namespace lumora {

/// In seconds. Most places load faster, and a sign that only flashes is useless.
constexpr double patience = 0.5;

static float Share(int part, int whole) { return whole < 1 ? 0 : std::clamp(float(part) / float(whole), 0.0f, 1.0f); }

void LoadingIndicator::Build() {
    constexpr float size = 120, line = 6, width = 600;
    Rectangle& canvas = PanelCanvas::Create("Loading", Look::ScreenOrder::Loading);
    auto& indicator = canvas.GetObject().Add<LoadingIndicator>();
    Rectangle& panel = Rectangle::Create("Panel", canvas, {width, size}).SetPosition({0, 24});
    indicator.ring = Look::AddProgressRing("Ring", panel, size, line, Look::edge);
    indicator.percentage = Look::AddText("Percentage", panel, {}, Look::heading, Look::white, AlignX::Centre);
    indicator.place = Look::AddText("Place", panel, {}, Look::OneLine(Look::name), Look::white, AlignX::Centre);
    indicator.place->Place().Pin({0.5f, 0}, {0, -50}, {width, 26});
    panel.GetObject().SetActive(false);
    indicator.loadingObject = panel.GetObject();
}

void LoadingIndicator::Awake() { Claim(*this); }

Object& LoadingIndicator::Sign() const {
    auto& own = Customization::Get().appGraphics.loadingIndicator;
    return own ? *own : *loadingObject;
}

void LoadingIndicator::Show() {
    auto* indicator = Instance();
    if (!indicator) return;
    indicator->shown = true;
    indicator->shownSince = Time::UnscaledNow();
    indicator->displayedProgress = 0;
    indicator->skinSeen = false;
}

void LoadingIndicator::Hide() {
    auto* indicator = Instance();
    if (!indicator) return;
    indicator->shown = false;
    indicator->Sign().SetActive(false);
}

void LoadingIndicator::Update() {
    if (!shown) return;
    bool visible = Customization::Get().appGraphics.useLoadingIndicator && SplashController::splashFinished &&
                   StateManager::fadeState == FadeState::Black && !StateManager::IsMenu() &&
                   Time::UnscaledNow() - shownSince >= patience;
    if (visible && !Sign().Active()) Get<PanelCanvas>()->Recentre();
    Sign().SetActive(visible);
    if (!visible) return;
    // A tour that comes with the program loads without any progress to show.
    TourType type = TourState::currentTourType;
    if (type == TourType::Online || type == TourType::Storage)
        displayedProgress = std::max(displayedProgress, ComputeProgress());
    percentage->SetText(fmt::format("{}%", std::lround(displayedProgress * 100)));
    ring->SetFill(displayedProgress);
    place->SetText(
        SkinPlaceholders::TitleForReaders(TourState::NodeValues(NodeState::currentNodeId)["userdata_title"]));
}

float LoadingIndicator::ComputeProgress() {
    float tiles = Share(NodeState::imagesLoaded, NodeState::totalImages);
    auto* indicator = Instance();
    using Skin = SkinLoadState;
    if (indicator && Skin::skinLoading) indicator->skinSeen = true;
    if (!indicator || !indicator->skinSeen) return tiles;
    if (Skin::skinParsed) return 0.5f * tiles + 0.5f;
    return 0.5f * tiles + 0.5f * (0.2f * Share(Skin::skinParseRootsCreated, Skin::skinParseRootsTotal) +
                                  0.8f * Share(Skin::skinParseInitDone, Skin::skinParseInitTotal));
}

} // namespace lumora
