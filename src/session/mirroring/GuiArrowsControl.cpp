#include "session/mirroring/GuiArrowsControl.h"

#include "foundation/edition/Customization.h"
#include "foundation/ports/StateManager.h"
#include "panorama/decor/GUIArrows.h"
#include "session/RemoteControl.h"
#include "xr/devices/InputHelper.h"

namespace lumora {

/// Null unless they take part.
static PlayerScript* LocalUser() {
    auto* control = RemoteControl::Instance();
    PlayerScript* user = control ? control->localPlayer.Get() : nullptr;
    return user && user->isJoined ? user : nullptr;
}

void GuiArrowsControl::Awake() {
    if (!Claim(*this)) return;
    manager.ReceiveOnServer<FocusArrows>([this](auto& from, auto& arrows) { Relay(from, arrows); });
    manager.ReceiveOnClient<FocusArrows>([this](auto& arrows) { Receive(arrows); });
}

void GuiArrowsControl::Update() {
    if (InputHelper::KeyDown(Key::A) && !InputHelper::CtrlOrCmd() && !InputHelper::Typing()) ToggleArrows();
}

void GuiArrowsControl::ToggleArrows() {
    PlayerScript* user = LocalUser();
    if (user && user->isGuide && Customization::Get().appSettings.allowArrows && !StateManager::IsMenu())
        GUIArrows::Instance()->ToggleArrows();
}

void GuiArrowsControl::SendArrows(glm::vec3 direction, bool show) {
    if (PlayerScript* user = LocalUser())
        manager.SendToServer(FocusArrows{user->Id(), show, direction, user->tourNodePan->TourNode()});
}

void GuiArrowsControl::Relay(const Connection& from, const FocusArrows& arrows) {
    auto* user = dynamic_cast<PlayerScript*>(from.user.Get());
    if (user && user->isGuide && user->isJoined && user->Id() == arrows.fromPlayerId) manager.SendToAll(arrows);
}

void GuiArrowsControl::Receive(const FocusArrows& arrows) const {
    PlayerScript* user = LocalUser();
    if (!user || user->Id() == arrows.fromPlayerId || user->tourNodePan->TourNode() != arrows.tourNode) return;
    arrows.show ? GUIArrows::Instance()->Show(arrows.focusPosition, false) : GUIArrows::Instance()->Hide(false);
}

} // namespace lumora
