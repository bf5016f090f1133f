/*
 * Shows a guide's arrows on the other devices of a session, and leads a locked user in VR to an
 * open medium or question. Arrows travel from SendArrows to the station, where Relay checks the
 * sender and sends them to all; Receive then shows or hides them on devices that are at the same
 * place of the tour. Update handles the shortcut and the open medium on each device by itself,
 * without the network.
 */
#include "session/mirroring/GuiArrowsControl.h"

#include "engine/graphics/Camera.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/StateManager.h"
#include "learning/quiz/QuizManager.h"
#include "media/overlays/MediaOverlay.h"
#include "panorama/decor/AttentionArrows.h"
#include "panorama/decor/GUIArrows.h"
#include "session/LiveView.h"
#include "session/RemoteControl.h"
#include "session/WayToOthers.h"
#include "state/tour/NodeState.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"

namespace lumora {

/// This device's user; null without one who takes part.
static PlayerScript* LocalUser() {
    // A user who exists but has not joined counts as none, so callers need only test for null.
    auto* control = RemoteControl::Instance();
    PlayerScript* user = control ? control->localPlayer.Get() : nullptr;
    return user && user->isJoined ? user : nullptr;
}

static void HideArrows() {
    if (auto* arrows = GUIArrows::Instance()) arrows->Hide(false);
}

void GuiArrowsControl::Awake() {
    if (!Claim(*this)) return;
    manager.ReceiveOnServer<FocusArrows>([this](auto& from, auto& arrows) { Relay(from, arrows); });
    manager.ReceiveOnClient<FocusArrows>([this](auto& arrows) { Receive(arrows); });
    // When a guide leaves, nobody else could remove the arrows. Nor could whoever goes on alone.
    PlayerScript::onUserStopped.Add(*this, [](PlayerScript& user) {
        if (user.isGuide) HideArrows();
    });
    PlayerScript::onStatusChanged.Add(*this, [](PlayerScript& user) {
        if (user.IsLocalPlayer() && !user.isJoined) HideArrows();
    });
}

void GuiArrowsControl::Update() {
    if (InputHelper::Shortcut(Key::A)) ToggleArrows();
    LeadToWhatIsOpen();
}

/// Shows arrows to an open medium. It stands at its mark: a user who looks elsewhere would not see it, or only the
/// darkness around a film.
void GuiArrowsControl::LeadToWhatIsOpen() {
    PlayerScript* user = LocalUser();
    std::optional<glm::vec3> open;
    // If one of these conditions ends, the target becomes empty, and the last line of this method
    // passes that on as well.
    if (user && user->isLockedBy && XRManager::vrActive && !NodeState::positionAway) {
        Object* medium = NodeState::mediaPlayingIsolatedObj.Get();
        auto* overlay = medium ? medium->Get<MediaOverlay>() : nullptr;
        auto* question = QuizManager::The().ActiveView();
        if (overlay)
            open = overlay->Plane().GetObject().Position();
        else if (question)
            open = question->GetObject().Position();
    }
    // Stores the new target and compares it with the old one, so SetFocus is called only on a
    // change: when something opens, moves or closes.
    if (std::exchange(openForAll, open) != open) AttentionArrows::The().SetFocus(open);
}

bool GuiArrowsControl::CanToggle() {
    Camera* camera = Camera::Main();
    bool seesOwnPlace = (!camera || !camera->covered) && LiveView::The().ShowsOwnPlace();
    // Arrows that are already shown can be toggled even when the view is covered; otherwise the
    // guide could not remove them.
    return seesOwnPlace || GUIArrows::The().AreShown();
}

void GuiArrowsControl::ToggleArrows(bool ahead) {
    PlayerScript* user = LocalUser();
    bool allowed = Customization::Get().appSettings.allowArrows && !StateManager::IsMenu();
    if (user && user->isGuide && allowed && CanToggle()) GUIArrows::The().ToggleArrows(ahead);
}

void GuiArrowsControl::SendArrows(glm::vec3 direction, bool show) {
    // Whether the user is a guide is not tested here: Relay does that on the station. The tour
    // node goes along so that receivers elsewhere can ignore the arrows.
    if (PlayerScript* user = LocalUser())
        manager.SendToServer(FocusArrows{user->Id(), show, direction, user->tourNodePan->TourNode()});
}

void GuiArrowsControl::Relay(const Connection& from, const FocusArrows& arrows) {
    auto* user = dynamic_cast<PlayerScript*>(from.user.Get());
    // The id in the message must be that of the connection's own user, so no device can send
    // arrows in another's name.
    if (user && user->isGuide && user->isJoined && user->Id() == arrows.fromPlayerId) manager.SendToAll(arrows);
}

void GuiArrowsControl::Receive(const FocusArrows& arrows) const {
    PlayerScript* user = LocalUser();
    // The station sends to all, so the guide's own message comes back and is dropped here.
    if (!user || user->Id() == arrows.fromPlayerId) return;
    // Also while this place is still loading: the arrows are not sent again.
    if (WayToOthers::The().OwnPlace().TourNode() != arrows.tourNode) return;
    arrows.show ? GUIArrows::The().Show(arrows.focusPosition, false) : GUIArrows::The().Hide(false);
}

} // namespace lumora
