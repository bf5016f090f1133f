#pragma once

#include "engine/ui/Graphic.h"

#include <string>

namespace lumora {

class ButtonCreator;
class HotspotVR;
class PanelPlace;
class ScrollingText;

/// The panel beside a hotspot: its title, its description, and the other hotspots and buttons that the description
/// names. The corner near the hotspot is less round than the others. Where there is no mark to stand beside, or nobody
/// sees it, the panel opens before the viewer.
class DescriptionHandler : public Component {
public:
    /// Makes a hidden panel beside a mark: that of the hotspot, or another one.
    static DescriptionHandler& Create(HotspotVR& baseHotspot, HotspotVR& mark);

    /// `about` is the hotspot itself, or one that stands in the panel. `words` or their term say in a small
    /// line why nothing but the text is shown.
    void Show(const HotspotVR& about, std::string_view words = {});
    void Hide();
    /// Call this after a change of the texts or their language.
    void Refresh();
    /// Call this after a change of a value in the texts. Whoever has scrolled reads on.
    void UpdateWords(bool fromStart = false);

    // For code that adds parts to the panel.
    bool hasCloseButton = false;
    Rectangle& Panel() const { return *panel; }
    /// Shows a small line below the text, or none.
    void ShowNote(std::string_view text);
    /// Places the panel again after its size has changed.
    void SetPanelLocation();
    PanelPlace Place() const;
    /// Raised before the panel is placed: now the parts can take their sizes.
    Event<> onPlacing;

private:
    void AddHotspots();
    void AddHotspot(const std::string& id);
    void FitHeight(float most);
    void FindMark();

    Ref<HotspotVR> baseHotspot, mark;
    Ref<const HotspotVR> subject;
    Ref<Rectangle> panel, marks, hotspotsGroup, closing;
    Ref<Label> descTitle, note;
    Ref<ScrollingText> descText;
    Ref<ButtonCreator> buttons;
    bool standsFree = false;
};

} // namespace lumora
