#pragma once

#include "engine/ui/Graphic.h"
#include "state/tour/TourLists.h"

#include <string>

namespace lumora {

/// One tour in the menu: its picture, its name and a line about it. A click opens the tour.
class TourCard : public Component {
public:
    static constexpr glm::vec2 size{270, 224};
    static TourCard& Create(std::string name, Rectangle& parent);

    /// Null: the card is hidden.
    void Show(const TourXml* shown);

private:
    Routine LoadPicture();
    void Open();

    TourXml tour;
    Ref<Picture> picture;
    Ref<Label> title, line;
    RoutineHandle loading;
};

} // namespace lumora
