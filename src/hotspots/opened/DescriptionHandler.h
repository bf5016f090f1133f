#pragma once

#include "engine/ui/Graphic.h"

#include <string>

namespace lumora {

class ButtonCreator;
class HotspotVR;
class ScrollingText;

/// The panel beside a hotspot: its title, its description, and what the description names of other hotspots and of
/// buttons. One corner is tight and points at the hotspot.
class DescriptionHandler : public Component {
public:
    /// Hidden, at the hotspot's place.
    static DescriptionHandler& Create(HotspotVR& baseHotspot);

    /// `about` is the hotspot itself, or one that stands in the panel. With `cannotOpen` a line says that the words are
    /// all there is to show.
    void Show(const HotspotVR& about, bool cannotOpen);
    void Hide();
    /// After a change of the words or of their language.
    void Refresh();

    // For who adds to it.
    Rectangle& Panel() const { return *panel; }
    /// A small line below the words.
    void ShowNote(std::string_view text);
    /// After its size has changed.
    void SetPanelLocation();

private:
    void AddHotspots();
    void AddHotspot(const std::string& id);

    Ref<HotspotVR> baseHotspot;
    Ref<const HotspotVR> subject;
    Ref<Rectangle> panel, hotspotsGroup;
    Ref<Label> descTitle, note;
    Ref<ScrollingText> descText;
    Ref<ButtonCreator> buttons;
};

} // namespace lumora
