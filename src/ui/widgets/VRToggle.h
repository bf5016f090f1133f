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

    /// How another device repeats a click: on for exactly "True". Listeners of `onChanged` are not told.
    void OnRemoteClicked(std::string_view toggleChecked);

    /// Of all toggles below its parent one is on, and stays on when it is clicked again.
    bool isRadio = false;
    /// Clicks are repeated on the other devices of a guided session.
    bool sendToRemote = true;
    /// Shows how long it has been looked at, in place of the reticle's ring.
    Ref<Ring> loader;
    ButtonSounds sounds;
    /// For whoever made it.
    int toggleId = 0;
    std::string toggleName;

private:
    void Click();
    void Take(bool value, bool tell);
    std::optional<double> lastAttempt;
};

} // namespace lumora
