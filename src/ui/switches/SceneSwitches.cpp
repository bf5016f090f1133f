/*
 * Connects objects of a scene to clicks, to the edition's settings and to the player's state. Work
 * done in Awake takes effect even for objects that are hidden right there, while click handlers
 * are added in Start.
 */
#include "ui/switches/SceneSwitches.h"

#include "engine/sound/SoundSource.h"
#include "engine/ui/Button.h"
#include "engine/web/WebView.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "ui/widgets/MeshButtonDefault.h"
#include "ui/widgets/PointerClickTrigger.h"

namespace lumora {

// Uses the first thing that can report clicks, so one click runs the action once. An object with
// neither button gets a shape that pointers can meet and a trigger.
void ListenToClicks(Component& owner, std::function<void()> action) {
    if (auto* button = owner.Get<Button>()) return button->onClick.Add(owner, action);
    if (auto* mesh = owner.Get<MeshButtonDefault>()) return mesh->OnClick.Add(owner, action);
    GiveShape(owner.GetObject());
    owner.GetObject().GetOrAdd<PointerClickTrigger>().onClick.Add(owner, [action](auto&) { action(); });
}

void SceneRole::Awake() {
    Customization& edition = Customization::Get();
    (as == Role::loadingIndicator ? edition.appGraphics.loadingIndicator
     : as == Role::galleryObject  ? edition.appSettings.galleryObject
                                  : edition.appSettings.cardboardMenu) = GetObject();
    // Only the gallery can stay visible, if the preferences enable it; the other roles start
    // hidden.
    GetObject().SetActive(as == Role::galleryObject && preferences.enableGallery.Get());
}

void DisableObjectsOnCreate::Awake() {
    if (disableOnCreate) ObjectSwitcher::Switch(objectsToDisable, {}, false);
}

void SwitchOnClick::Start() {
    ListenToClicks(*this, [this] { SwitchObjects(); });
}

void ToggleObject::Start() {
    // Makes the object agree with `active`, since clicks flip that flag and not the object's real
    // state.
    if (toggleObject) toggleObject->SetActive(active);
    ListenToClicks(*this, [this] { ToggleActive(); });
}

void ToggleObject::ToggleActive() {
    active = !active;
    if (toggleObject) toggleObject->SetActive(active);
}

void MoveAfterSplash::Awake() {
    GetObject().SetLocalPosition(startPosition);
    if (SplashController::splashFinished) return MoveToTarget();
    // Added before the object may be hidden, as MoveToTarget is what shows it again.
    SplashController::onSplashScreenFinished.Add(*this, [this] { MoveToTarget(); });
    GetObject().SetActive(!hideUntilSplashFinished);
}

void MoveAfterSplash::MoveToTarget() {
    GetObject().SetActive(true);
    Tween::Position(GetObject(), targetPosition, {.seconds = 2, .ease = Ease::QuadInOut});
}

void MuteForMenu::Update() {
    // Silence starts in the menu and lasts while a tour chosen there loads. Loading that begins
    // outside the menu stays audible.
    bool silent = StateManager::IsMenu() || (mutedByMenu && StateManager::IsLoadingTourXml());
    // Returns only if it was audible and still is. While silent, each update mutes again, which
    // catches sources added meanwhile; the first audible update passes once more to lift the mute.
    if (!std::exchange(mutedByMenu, silent) && !silent) return;
    for (auto& component : GetObject().Components())
        if (auto* source = dynamic_cast<SoundSource*>(component.get())) source->SetMuted(MuteReason::Menu, silent);
    if (auto* page = Get<WebView>()) page->silenced = silent;
}

} // namespace lumora
