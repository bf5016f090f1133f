#pragma once

#include "engine/ui/Button.h"
#include "ui/look/ButtonSounds.h"

#include <optional>
#include <string_view>

namespace lumora {

/// A button that answers to mouse, touch, keys, lasers, hands and looks in the same way. A second click within a fifth
/// of a second does not count, nor does any click before the splash is over. `onClick` is raised for clicks that count.
class VRButton : public Button {
public:
    enum class VRButtonTypes { Dialog, GalleryMenu, Preview, Setting, Toolbar, Other, Question };
    static constexpr double clickMinInterval = 0.2;

    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;

    /// Called for clicks by code, and for those that another device repeats. These also count where a user could not
    /// press.
    void OnClicked();

    /// Shows one of the children "On" and "Off", if both exist.
    void ChangeButtonIcon(bool on);
    bool IsEnabled() const { return isEnabled; }
    /// While the button is disabled, the child "Disabled" replaces the icons.
    void MakeInteractible(bool enable);
    /// `words` is plain text or a term of LanguageTools.
    void SetButtonText(std::string_view words);
    /// The edition's colours for the button's ground.
    static StateColours ColoursFor(VRButtonTypes type);

    /// On: clicks are repeated on the other devices of a guided session.
    bool sendToRemote = false;
    /// `allowGaze`: looking at the button for a while clicks it. `clickOnFocus`: looking at it clicks it at once.
    bool allowGaze = true, clickOnFocus = false;
    /// For keys that are pressed again and again: every click counts, a look that rests on the key goes on clicking,
    /// and the log does not name it.
    bool isKey = false;
    /// Shows how long the user has looked at the button, instead of the reticle's ring.
    Ref<Ring> loader;
    Ref<Label> buttonText;
    ButtonSounds sounds;

private:
    void AnswerGaze();

    bool isEnabled = false;
    int pointersOver = 0;
    std::optional<double> lastClick;
};

} // namespace lumora
