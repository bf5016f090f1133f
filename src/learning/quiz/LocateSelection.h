#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <string>
#include <vector>

namespace lumora {

class PolygonHandler;

/// While a question asks where something is: the node's areas are its answers, and all other hotspots are out of sight.
class LocateSelection {
public:
    struct Area {
        Ref<PolygonHandler> polygon;
        std::string id, title, description;
    };

    /// `question` is the hotspot that stays.
    void Begin(const Object& question);
    /// All is as it was before.
    void End();

    /// Among `several`, a second click takes it back.
    void SelectPoly(Object& polygon, bool several);
    void DeselectPoly(std::string_view polyId);
    /// In the order in which they were chosen.
    const std::vector<Area>& Selected() const { return selected; }
    std::vector<std::string> SelectedIds() const;
    Event<> onChanged;

    /// Of an area's hotspot, or of a part of it; null for anything else.
    static PolygonHandler* PolygonOf(const Object& object);

private:
    std::vector<Area> selected;
    /// What gives each area its mode back, and each hotspot its place.
    std::vector<std::function<void()>> undoing;
};

} // namespace lumora
