#pragma once

#include "engine/ui/Toggle.h"
#include "ui/look/ButtonSounds.h"

#include <optional>
#include <string>

namespace lumora {

/// A switch, a box to tick or one of several answers, for every kind of pointer. A click within a fifth of a second of
/// the last attempt changes nothing.
class VRToggle : public Toggle {
public:
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;

    /// Called for a click that another device repeats: on for exactly "True". `onChanged` is not raised.
    void OnRemoteClicked(std::string_view toggleChecked);

    /// On: only one of the toggles below the parent is on, and a click on that one leaves it on.
    bool isRadio = false;
    /// On: clicks are repeated on the other devices of a guided session.
    bool sendToRemote = true;
    /// Shows how long the user has looked at the toggle, instead of the reticle's ring.
    Ref<Ring> loader;
    ButtonSounds sounds;
    /// For the caller's own use.
    int toggleId = 0;
    std::string toggleName;

private:
    void Click();
    void Take(bool value, bool tell);
    std::optional<double> lastAttempt;
};

} // namespace lumora
