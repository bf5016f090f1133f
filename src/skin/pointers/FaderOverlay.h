#pragma once

#include "engine/scene/Object.h"

#include <vector>

namespace lumora {

class SkinElement;

/// A fader is a rectangle that covers the whole view. While it is shown, the canvases that the skin defines before it
/// are hidden, and those after it are its pop-ups. In a headset, where its canvas is only a panel, its colour fills
/// both eyes' views. On a screen, this is used only if the edition wants it.
class FaderOverlay : public Component {
public:
    /// When the skin is built. Makes nothing unless it has a fader.
    static void DetectFaderElements();
    void LateUpdate() override;

private:
    SkinElement* ChooseFader() const;
    /// Returns the lowest order of the canvases that stay visible.
    int BlockCanvases(const SkinElement* fader);
    /// In a headset the fader's views take the place of its own ground, also beyond the edges of a canvas.
    void ShowOwnGround(bool shown);

    std::vector<Ref<SkinElement>> allFaderElements;
    Ref<SkinElement> activeFader;
    bool isActive = false, vrActive = false;
};

} // namespace lumora
