#include "ui/headset/ControllerPanel.h"

#include "foundation/ports/StateManager.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "ui/headset/MagnifyingGlass.h"
#include "ui/look/Look.h"
#include "xr/controllers/ControllerTooltips.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

void ControllerPanel::Build(ControllerCanvasHandler& handler) {
    Rectangle::Create("Tour", handler.panelsCanvas->GetObject()).GetObject().Add<ControllerPanel>(handler);
}

void ControllerPanel::LateUpdate() {
    float opacity = Opacity();
    if (!content && opacity > 0) BuildContent();
    if (!content) return;
    content->GetObject().SetActive(opacity > 0);
    content->alpha = opacity;
    if (opacity == 0) return;
    // Lasers are drawn over everything else, but the laser of this panel's controller passes behind the panel.
    constexpr int overLasers = 30001;
    bool pointedAt = handler.LockedToWorld() || pointersOn > 0;
    handler.panelsCanvas->Get<Canvas>()->order = pointedAt ? Look::ScreenOrder::InHand : overLasers;
    place->SetText(
        SkinPlaceholders::TitleForReaders(TourState::NodeValues(NodeState::currentNodeId)["userdata_title"]));
    auto* controller = ControllerHandler::PrimaryController();
    advice->GetObject().SetActive(controller && controller->stick);
    if (std::exchange(advisesPull, handler.LockedToWorld()) != handler.LockedToWorld())
        Look::SetWords(*advice, advisesPull ? "Headset/PullStick" : "Headset/PushStick");
}

float ControllerPanel::Opacity() const {
    bool free = StateManager::IsTour() && !StateManager::IsFaded() && !ControllerHandler::panelShown;
    // A bare hand has no stick with which the panel could be sent ahead.
    if (!free || !handler.ControllerFound() || ControllerHandler::Modality() != InputModality::Controllers) return 0;
    return handler.LockedToWorld() ? 1 : ControllerTooltips::Opacity(handler.GetObject());
}

void ControllerPanel::BuildContent() {
    constexpr float width = 320, unitInMillimetres = 0.66f;
    Rectangle& panel = Look::AddPanelColumn("Panel", *Get<Rectangle>(), width);
    GetObject().SetLocalScale(unitInMillimetres);
    content = panel.GetObject().Add<CanvasGroup>();
    place = Look::AddText("Place", panel, {}, Look::OneLine(Look::heading));

    Rectangle& row = *Look::AddRow("Buttons", panel).Get<Rectangle>();
    auto addButton = [&](const char* name, const char* words, const char* icon, std::function<void()> action) {
        Look::AddIconButton(name, row, words, icon).button->onClick.Add(*this, [this, action] {
            handler.CanvasToController();
            action();
        });
    };
    addButton("Menu", "Tour/Menu", Look::Icon::menu, [] { Navigator::Get().ShowNearestMenu(); });
    if (MagnifyingGlass::Instance())
        addButton("Magnifier", "Headset/Magnifier", Look::Icon::magnifier, [] { MagnifyingGlass::The().Activate(); });
    addButton("Recentre", "Headset/Recentre", Look::Icon::recentre, [] { Headset::Get().Recentre(); });
    advice = Look::AddText("Advice", panel, "Headset/PushStick", Look::small, Look::mist);
}

} // namespace lumora
