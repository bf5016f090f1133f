#pragma once

#include "engine/ui/Graphic.h"
#include "hotspots/HotspotMouseHandler.h"

#include <string_view>

namespace lumora {

/// The visible part of a point hotspot, and its name. The class knows nothing of the tour.
class HotspotMark : public Component {
public:
    /// A white mark leads to another place, a dark mark shows something.
    struct Sign {
        bool white = false;
        /// A letter of the icon font; null: a question mark.
        const char* icon = nullptr;
    };

    // The functions build a mark below the hotspot's object.
    /// A disc at the place of `visual` that faces the viewer; its name appears beside it.
    static HotspotMark& Create(Object& visual, Sign sign);
    /// An arrow that lies on the ground and points in the direction of `visual`.
    static HotspotMark& CreateArrow(Object& visual);
    /// A disc in a row of a panel, with its name always beside it.
    static HotspotMark& CreateInRow(Rectangle& row, Sign sign);

    /// An empty title hides the name.
    void ShowTitle(std::string_view title);
    /// On: the name always shows, and pointers on it are on the mark.
    bool nameIsTarget = false;
    /// Whether such a name lies there, and no other mark's disc.
    bool HasNameAt(glm::vec3 point) const;
    /// The name that is visible now.
    std::string_view Title() const { return titleShown ? std::string_view(titleText->Text()) : std::string_view(); }
    /// Shows a tick at the mark's edge, or a cross for a question that was not solved.
    void SetVisited(bool visited, bool failed = false);
    /// Shows another letter of the icon font as the mark's sign.
    void SetIcon(const char* icon) { signIcon->SetText(icon); }
    /// Makes the mark look as if a pointer were on it, while its panel is open.
    void SetLit(bool lit) { handler->SetChosen(lit); }
    /// Brings the mark to the front each time that it rises: from 0, at rest, to 1 under a pointer, and to 2 when its
    /// panel opens. Does nothing for a mark in a panel.
    void Raise(int newHeight);

    /// Whether this is a white mark or an arrow.
    bool LeadsOn() const { return leadsOn; }
    /// The part that can be pointed at, and the canvas that faces the viewer.
    Rectangle& Disc() const { return *handler->Get<Rectangle>(); }
    Rectangle& Facing() const { return *titlePlate->GetObject().Parent()->Get<Rectangle>(); }
    /// Shows this child of the disc, in this size, instead of the sign.
    void WearPicture(glm::vec2 size, Rectangle& picture);
    /// Then it looks neither white nor dark.
    bool WearsPicture() const { return wearsPicture; }
    /// Gives a part the mark's light colours, at rest and under the pointer.
    void LightUp(Graphic& part);

    HotspotMouseHandler& Handler() const { return *handler; }
    /// Shows or hides the ring that fills while the viewer looks at the mark; null when the mark has none.
    Ring* ShowLoader(bool shown);

private:
    void AddDisc(Rectangle& place, Sign sign, bool shadow);
    void AddVisited(Rectangle& disc);
    void AddTitlePlate(Rectangle& canvas);
    void PlaceTitlePlate();

    Ref<HotspotMouseHandler> handler;
    Ref<Label> signIcon, titleText;
    Ref<Rectangle> titlePlate;
    Ref<Plate> visitedIcon;
    Ref<Ring> fillImage;
    /// The distance from the disc's middle to the start of the name.
    float titleAside = 0;
    int height = 0;
    bool titleShown = false, leadsOn = true, wearsPicture = false;
};

} // namespace lumora
