#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <string>
#include <vector>

namespace lumora {

class PolygonHandler;

/// Active while a question asks where something is: the node's areas are its answers, and all other hotspots are out of
/// sight.
class LocateSelection {
public:
    struct Area {
        Ref<PolygonHandler> polygon;
        std::string id, title, description;
    };

    /// `question` is the hotspot that stays visible.
    void Begin(const Object& question);
    /// Restores the areas and hotspots.
    void End();

    /// With `several`, a second click removes the area from the answer.
    void SelectPoly(Object& polygon, bool several);
    void DeselectPoly(std::string_view polyId);
    /// The areas in the order in which they were chosen.
    const std::vector<Area>& Selected() const { return selected; }
    std::vector<std::string> SelectedIds() const;
    Event<> onChanged;

    /// The area that belongs to an object or to its hotspot; null when there is none.
    static PolygonHandler* PolygonOf(const Object& object);

private:
    std::vector<Area> selected;
    /// Functions that give every area its mode and every hotspot its place again.
    std::vector<std::function<void()>> undoing;
};

} // namespace lumora
