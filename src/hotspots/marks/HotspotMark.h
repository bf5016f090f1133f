#pragma once

#include "engine/ui/Graphic.h"
#include "hotspots/HotspotMouseHandler.h"

#include <string_view>

namespace lumora {

/// What is seen of a hotspot that is a point, and its name. It knows nothing of the tour.
class HotspotMark : public Component {
public:
    /// White marks take you there, dark marks show you more.
    struct Sign {
        bool white = false;
        /// A letter of the icon font; null: a question mark.
        const char* icon = nullptr;
    };

    // All are built below the hotspot's object.
    /// A disc that faces the viewer from the place of `visual`; its name comes out beside it.
    static HotspotMark& Create(Object& visual, Sign sign);
    /// An arrow that lies on the ground and points the way that `visual` looks.
    static HotspotMark& CreateArrow(Object& visual);
    /// A disc in a row of a panel, with its name always beside it.
    static HotspotMark& CreateInRow(Rectangle& row, Sign sign);

    /// Empty: no name is seen.
    void ShowTitle(std::string_view title);
    /// The name that is seen now.
    std::string_view Title() const { return titleShown ? std::string_view(titleText->Text()) : std::string_view(); }
    void SetVisited(bool visited);
    /// As under the pointer, without one: while its panel is open.
    void SetLit(bool lit) { handler->SetChosen(lit); }
    /// What lies over what; nothing for one in a panel.
    void SetOrder(int order);

    /// A white one, or an arrow.
    bool LeadsOn() const { return leadsOn; }
    /// What is pointed at, and the canvas that faces the viewer.
    Rectangle& Disc() const { return *handler->Get<Rectangle>(); }
    Rectangle& Facing() const { return *titlePlate->GetObject().Parent()->Get<Rectangle>(); }
    /// Shows this child of its disc in the place of its sign, so large.
    void WearPicture(glm::vec2 size, Rectangle& picture);
    /// Gives it the colours of its light parts, at rest and under the pointer.
    void LightUp(Graphic& part);

    HotspotMouseHandler& Handler() const { return *handler; }
    /// The ring around it that fills while it is looked at; null where it has none.
    Ring* ShowLoader(bool shown);

private:
    void AddDisc(Rectangle& place, Sign sign, bool shadow);
    void AddVisited(Rectangle& disc);
    void AddTitlePlate(Rectangle& canvas);
    void PlaceTitlePlate();

    Ref<HotspotMouseHandler> handler;
    Ref<Label> titleText;
    Ref<Rectangle> titlePlate;
    Ref<Object> visitedIcon;
    Ref<Ring> fillImage;
    /// From the middle to where its name begins.
    float titleAside = 0;
    bool titleShown = false, leadsOn = true;
};

} // namespace lumora
