#pragma once

#include "engine/scene/Object.h"

#include <vector>

namespace lumora {

class SkinElement;

/// A fader is a rectangle that covers the whole view. While one is shown, the canvases that the skin defines before it
/// are hidden, and those after it are its pop-ups. In a headset, where its canvas is only a panel, its colour fills
/// both eyes' views.
class FaderOverlay : public Component {
public:
    /// When the skin is built. Makes nothing unless the edition wants it and the skin has a fader.
    static void DetectFaderElements();
    void LateUpdate() override;

private:
    SkinElement* ChooseFader() const;
    /// Returns the lowest order of those that stay.
    int BlockCanvases(const SkinElement* fader);
    void ShowOwnBackground(bool shown);

    std::vector<Ref<SkinElement>> allFaderElements;
    Ref<SkinElement> activeFader;
    bool isActive = false, vrActive = false;
};

} // namespace lumora
