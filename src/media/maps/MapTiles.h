#pragma once

#include "images/ImageView.h"
#include "media/maps/MapView.h"

#include <compare>
#include <functional>
#include <map>

namespace lumora {

/// At level 0 a tile covers the map's whole square; each level halves its sides. Rows count from the top.
struct MapTile {
    int level = 0, x = 0, y = 0;
    auto operator<=>(const MapTile&) const = default;
};

struct MapTileSource {
    enum class Kind {
        Earth,   ///< repeats to the east and west; its lettering is made for one pixel to a unit
        Plan,    ///< is drawn as sharp as the screen allows; coarser tiles replace missing ones
        Picture, ///< a single tile, which ends where the map does
    };
    Kind kind = Kind::Earth;
    int finestLevel = 0;
    /// The part of the square that the map covers.
    glm::dvec2 extent{1};
    /// The complete addresses at which a tile may be found: always the same number, in the same order. The earth has
    /// one for each tile.
    std::function<std::vector<std::string>(MapTile)> addresses;
    /// On: tiles of the earth are stored on the device, for the next time and for when there is no network.
    bool mayBeKept = true;
};

/// Draws the part of a map that a view shows. Only visible tiles are held. Those of the last level stay until the new
/// ones have come. A tile that can't be loaded is blank until the internet is back.
class MapTiles : public Component {
public:
    /// Makes the tiles on a ground of this colour, below everything else in the view.
    static MapTiles& Create(MapView& view, const Colour& ground);
    void SetSource(MapTileSource newSource);
    /// The radii of the lower left, upper left, upper right and lower right corner.
    void SetRadii(glm::vec4 radii);

    enum class State { Loading, Shown, Failed };
    /// Whether one of the held tiles is in this state.
    bool Has(State state) const;
    /// Raised for the first tile that can't be loaded.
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
    /// The visible tiles of this level.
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
    /// The index of the address that worked for the last tile.
    size_t likeliest = 0;
    bool anyFailed = false;
};

} // namespace lumora
