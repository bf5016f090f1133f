/*
 * Brings the ways to press a button together in OnClicked. OnPointerClick and OnSubmit first ask
 * whether the button can be used, while OnClicked itself checks only the splash and the pause
 * since the last click. What passes is logged, sent to other devices if wanted, sounded, and then
 * given to onClick. Hovering is kept apart from this, as a count of the pointers over the button.
 */
#include "ui/VRButton.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/MethodTable.h"
#include "foundation/Customization.h"
#include "foundation/GuidedSession.h"
#include "foundation/StartupFlags.h"
#include "ui/ButtonSounds.h"

namespace lumora {

// The initialiser runs for its effect, which is to enter the method under its name. The names have
// to match those that OnClicked gives to SendClick.
static const bool repeatable =
    MethodTable::Add<VRButton>("OnClicked", [](VRButton& button, std::string_view) { button.OnClicked(); });

void VRButton::OnDisable() {
    // Forgets the pointers that were over it, so that the count starts from nothing when the
    // button is enabled again.
    pointersOver = 0;
    Leave();
    Button::OnDisable();
}

void VRButton::OnPointerEnter(PointerEvent& event) {
    Button::OnPointerEnter(event);
    // The count goes up before the other tests, so that each exit has its enter. A second pointer
    // neither selects the button again nor repeats the sound.
    if (++pointersOver > 1 || !SplashController::splashAndFadeFinished || !CanInteract()) return;
    isSelected = true;
    if (useHoverSound) ButtonSounds::onHover(useGlobalSound);
}

void VRButton::OnPointerExit(PointerEvent& event) {
    Button::OnPointerExit(event);
    // An exit may follow OnDisable, which has already set the count to 0; below 0 it would spoil
    // later counting.
    pointersOver = std::max(pointersOver - 1, 0);
    if (pointersOver == 0) Leave();
}

void VRButton::Leave() { isSelected = false; }

void VRButton::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Left && CanInteract()) OnClicked();
}

void VRButton::OnSubmit() {
    if (!CanInteract()) return;
    Flash();
    OnClicked();
}

void VRButton::OnClicked() {
    constexpr double shortestPause = 0.2;
    if (!SplashController::splashAndFadeFinished) return;
    // A negative lastClick means no click yet. A refused click does not prolong the pause: of
    // clicks at 1.0, 1.15 and 1.25 seconds, the second is dropped and the third counts.
    if (lastClick >= 0 && Time::Now() - lastClick < shortestPause) return;
    lastClick = Time::Now();
    Log::Info("[VRButton OnClicked] Button clicked: {}", GetObject().ScenePath());
    if (sendToRemote) GuidedSession::Get().SendClick("VRButton", GetObject(), "VRButton", "OnClicked");
    if (useClickSound) ButtonSounds::onClick(useGlobalSound);
    onClick();
}

void VRButton::ChangeButtonIcon(bool on) {
    // Kept even where the icons are missing, as IsEnabled and MakeInteractible read it.
    isEnabled = on;
    Object *iconOn = GetObject().Child("On"), *iconOff = GetObject().Child("Off");
    if (!iconOn || !iconOff) return;
    iconOn->SetActive(on);
    iconOff->SetActive(!on);
}

void VRButton::MakeInteractible(bool enable) {
    SetInteractable(enable);
    Object* disabled = GetObject().Child("Disabled");
    if (disabled) disabled->SetActive(!enable);
    if (enable) return ChangeButtonIcon(isEnabled);
    // Without a child "Disabled" the icons stay, since nothing would take their place.
    for (auto* name : {"On", "Off"})
        if (Object* icon = GetObject().Child(name); icon && disabled) icon->SetActive(false);
}

const StateColours VRButton::ColoursFor(VRButtonTypes type) {
    auto& colours = Customization::Get().colorSettings;
    switch (type) {
    case VRButtonTypes::Dialog: return colours.dialogButtons;
    case VRButtonTypes::GalleryMenu: return colours.galleryMenuButtons;
    case VRButtonTypes::Preview:
    case VRButtonTypes::Other: return colours.galleryPreviewButtons;
    case VRButtonTypes::Setting: return colours.settingsButtons;
    case VRButtonTypes::Toolbar: return colours.remoteToolbarButtons;
    case VRButtonTypes::Question: return colours.questionButtonColors;
    }
    // Reached only by a value outside the enumeration, which gets default colours.
    return {};
}

} // namespace lumora
