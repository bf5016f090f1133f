#pragma once

#include "engine/ui/Graphic.h"

#include <string>

namespace lumora {

class ButtonCreator;
class HotspotVR;
class ScrollingText;

/// The panel beside a hotspot: its title, its description, and the other hotspots and buttons that the description
/// names. The corner near the hotspot is less round than the others.
class DescriptionHandler : public Component {
public:
    /// Makes a hidden panel at the hotspot's place.
    static DescriptionHandler& Create(HotspotVR& baseHotspot);

    /// `about` is the hotspot itself, or one that stands in the panel. With `cannotOpen`, a line says that the player
    /// can show nothing but the text.
    void Show(const HotspotVR& about, bool cannotOpen);
    void Hide();
    /// Call this after a change of the texts or their language.
    void Refresh();

    // For code that adds parts to the panel.
    Rectangle& Panel() const { return *panel; }
    /// Shows a small line below the text.
    void ShowNote(std::string_view text);
    /// Places the panel again after its size has changed.
    void SetPanelLocation();
    /// Raised before the panel is placed: now the parts can take their sizes.
    Event<> onPlacing;

private:
    void AddHotspots();
    void AddHotspot(const std::string& id);
    void FitHeight(float most);

    Ref<HotspotVR> baseHotspot;
    Ref<const HotspotVR> subject;
    Ref<Rectangle> panel, marks, hotspotsGroup;
    Ref<Label> descTitle, note;
    Ref<ScrollingText> descText;
    Ref<ButtonCreator> buttons;
};

} // namespace lumora
