#pragma once

#include "images/ImageView.h"
#include "media/maps/MapView.h"

#include <compare>
#include <functional>
#include <map>

namespace lumora {

/// At level 0 the map's square is one tile; each level halves them. Rows count from the top.
struct MapTile {
    int level = 0, x = 0, y = 0;
    auto operator<=>(const MapTile&) const = default;
};

struct MapTileSource {
    enum class Kind {
        Earth,   ///< goes on to the east and west, and is lettered for one pixel to a unit
        Plan,    ///< is drawn as sharp as the screen allows; coarser tiles stand in for missing ones
        Picture, ///< one tile, which ends where the map does
    };
    Kind kind = Kind::Earth;
    int finestLevel = 0;
    /// Where the map ends in its square.
    glm::dvec2 extent{1};
    /// Whole ones, where a tile may be found: as many for each tile, in the same order. The earth has one.
    std::function<std::vector<std::string>(MapTile)> addresses;
    /// Tiles of the earth stay on the device, for the next time and for when there is no network.
    bool mayBeKept = true;
};

/// Draws what a view shows. It holds only the tiles that are seen; those of the last level stay until the new ones have
/// come, and one that does not come is blank until the internet is back.
class MapTiles : public Component {
public:
    /// On a ground of this colour, below all else in the view.
    static MapTiles& Create(MapView& view, const Colour& ground);
    void SetSource(MapTileSource newSource);
    /// Lower left, upper left, upper right, lower right.
    void SetRadii(glm::vec4 radii);

    enum class State { Loading, Shown, Failed };
    /// Whether one of the tiles that it holds is so.
    bool Has(State state) const;
    /// For the first tile that does not come.
    Event<> onFailed;

    void OnDisable() override;

private:
    struct Held {
        Ref<ImageView> picture;
        State state = State::Loading;
    };

    void Refresh();
    void AskAgain();
    int Level() const;
    MapArea AreaOf(MapTile tile) const;
    /// Those of this level that are seen.
    std::vector<MapTile> Covering(int level) const;
    bool IsSeen(MapTile tile) const;
    void Hold(MapTile tile);
    Routine AskCache(MapTile tile);
    void AskTour(MapTile tile, size_t attempt, size_t first);
    void Settle(MapTile tile, bool shown);
    void Lay(MapTile tile, ImageView& picture) const;

    Ref<MapView> view;
    MapTileSource source;
    std::map<MapTile, Held> held;
    /// Which of a tile's addresses had the last one.
    size_t likeliest = 0;
    bool anyFailed = false;
};

} // namespace lumora
