#include "ui/widgets/VRButton.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StartupFlags.h"
#include "ui/look/Look.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

static const bool vrButtonRepeatable =
    MethodTable::AddRepeatable<VRButton>("OnClicked", [](VRButton& button, std::string_view) { button.OnClicked(); });

void VRButton::OnDisable() {
    pointersOver = 0;
    Button::OnDisable();
}

void VRButton::OnPointerEnter(PointerEvent& event) {
    Button::OnPointerEnter(event);
    pointersOver++;
    if (!SplashController::splashAndFadeFinished || !CanInteract()) return;
    if (pointersOver == 1) sounds.Hover();
    if (event.pointer == PointerId::Gaze) AnswerGaze();
}

/// An ordinary button need not do anything: a look clicks it, like everything that can be clicked.
void VRButton::AnswerGaze() {
    if (!GazeControl::gazeActive) return;
    bool atOnce = allowGaze && clickOnFocus && GazeControl::timerActive;
    if (atOnce || !allowGaze) {
        GazeControl::SetGazeObject(GetObject(), {}, nullptr, {});
        GazeControl::OverrideProgress(GetObject(), 0);
        if (atOnce) OnSubmit();
    } else if (loader || isKey) {
        GazeControl::SetGazeObject(GetObject(), isKey ? "a key" : "", loader.Get(), [self = Ref<VRButton>(*this)] {
            if (self) self->OnSubmit();
        });
    }
}

void VRButton::OnPointerMove(PointerEvent& event) {
    Button::OnPointerMove(event);
    if (isKey && event.pointer == PointerId::Gaze && !GazeControl::gazeObject && CanInteract()) AnswerGaze();
}

void VRButton::OnPointerExit(PointerEvent& event) {
    Button::OnPointerExit(event);
    pointersOver = std::max(pointersOver - 1, 0);
}

void VRButton::OnPointerClick(PointerEvent& event) {
    if (!Counts(event)) return;
    // A user who has changed to a pointer no longer needs the ring that marks the keys' selection.
    if (!GetObject().GetAbove<SelectionKeeper>()) Pointers::Get().Select(nullptr);
    OnClicked();
}

void VRButton::OnSubmit() {
    if (!CanInteract()) return;
    Flash();
    OnClicked();
}

void VRButton::OnClicked() {
    if (!SplashController::splashAndFadeFinished) return;
    if (!isKey && lastClick && Time::Now() - *lastClick < clickMinInterval) return;
    lastClick = Time::Now();
    if (!isKey) Log::Info("[VRButton OnClicked] Button clicked: {}", GetObject().ScenePath());
    // Sent before the button's own functions run, which may remove it from the scene.
    if (sendToRemote) GuidedSession::Get().SendClick("VRButton", GetObject(), "VRButton", "OnClicked");
    GuidedSession::Unsent unsent(sendToRemote);
    sounds.Click();
    onClick();
    onToggle();
}

void VRButton::ChangeButtonIcon(bool on) {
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
    for (auto* name : {"On", "Off"})
        if (Object* icon = GetObject().Child(name); icon && disabled) icon->SetActive(false);
}

void VRButton::SetButtonText(std::string_view words) {
    if (buttonText)
        Look::SetWords(*buttonText, words);
    else
        Log::Error("[VRButton SetButtonText] Text not assigned for button: {}", GetObject().Name());
}

StateColours VRButton::ColoursFor(VRButtonTypes type) {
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
    return {};
}

} // namespace lumora
