#pragma once

#include "engine/ui/Button.h"
#include "ui/look/ButtonSounds.h"

#include <optional>
#include <string_view>

namespace lumora {

/// A button that answers alike to mouse, touch, keys, lasers, hands and looking at it. A second click comes too soon
/// within a fifth of a second, and none counts before the splash is over. `onClick` hears those that count.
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

    /// A click by code, and how another device repeats one: it also counts where a user could not press.
    void OnClicked();

    /// Shows one of the children "On" and "Off", where there are both.
    void ChangeButtonIcon(bool on);
    bool IsEnabled() const { return isEnabled; }
    /// The child "Disabled" takes the icons' place meanwhile.
    void MakeInteractible(bool enable);
    /// Plain text, or a term of LanguageTools.
    void SetButtonText(std::string_view words);
    /// The edition's colours for its ground.
    static StateColours ColoursFor(VRButtonTypes type);

    /// Clicks are repeated on the other devices of a guided session.
    bool sendToRemote = false;
    /// Looking at it clicks it: after a while, or at once.
    bool allowGaze = true, clickOnFocus = false;
    /// One that is pressed again and again: every click counts, a look that rests on it goes on clicking, and the log
    /// does not tell which it was.
    bool isKey = false;
    /// Shows how long it has been looked at, in place of the reticle's ring.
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
