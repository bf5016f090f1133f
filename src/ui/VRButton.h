#pragma once

#include "engine/ui/Button.h"

#include <string_view>

namespace lumora {

/// A button that answers alike to mouse, touch, keys, lasers, hands and looking at it. A second click comes too soon
/// within a fifth of a second, and none counts before the splash is over. `onClick` hears those that count.
class VRButton : public Button {
public:
    enum class VRButtonTypes { Dialog, GalleryMenu, Preview, Setting, Toolbar, Other, Question };

    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;

    /// A click by code, and how another device repeats one: it also counts where a user could not press.
    void OnClicked();

    /// Shows one of the children "On" and "Off", where there are both.
    void ChangeButtonIcon(bool on);
    bool IsEnabled() const { return isEnabled; }
    /// The child "Disabled" takes the icons' place meanwhile.
    void MakeInteractible(bool enable);
    /// The edition's colours for its ground.
    static const StateColours ColoursFor(VRButtonTypes type);

    /// Clicks are repeated on the other devices of a guided session.
    bool sendToRemote = false;
    bool allowGaze = true;
    /// Shows how long it has been looked at, in place of the reticle's ring.
    Ref<Ring> loader;
    bool useClickSound = true, useHoverSound = true;
    /// The program's own sounds instead of the tour's.
    bool useGlobalSound = false;

private:
    void Leave();
    bool isEnabled = false, isSelected = false;
    int pointersOver = 0;
    double lastClick = -1;
};

} // namespace lumora
